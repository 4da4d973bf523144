#!/usr/bin/env python3
"""Makes the noises of the record simulation: the recordings that lie beside this script.

    make_noise.py [FOLDER]

All are signed 16-bit little-endian PCM at 44100 Hz without a header; scratches and the mechanical bed have two
interleaved channels. Every number comes from fixed seeds, so each run writes the same files.

Levels: at a gain of 0 dB the beds lie some 40 dB below full scale, as on a worn but playable record, dust peaks at
-24 to -12 dB and a scratch, which takes the place of the music, at about -9 dB. So the top of each gain's range is
far too much, as it should be, and nothing in the recordings themselves is near the limits of 16 bits.
"""
import os
import sys

import numpy as np

RATE = 44100

MECHANICAL_FRAMES = 62465
ELECTRICAL_FRAMES = 9552
DUST_FRAMES = (3689, 5889, 5889, 4352, 9216, 12289, 8961, 9473, 5505, 7169, 7680, 9856, 5760)
SCRATCH_FRAMES = (1808, 919, 2124)


def decibels(value):
    return 10 ** (value / 20)


# --- Playback chain ---------------------------------------------------------------------------------------------

def playback_response(frequencies):
    """What pickup and phono stage make of the groove's velocity: the phono equalisation (3180, 318 and 75 us, 1 at
    1 kHz), the pickup's treble resonance at 15 kHz and the fall below the bass range."""
    def equalisation(f):
        s = 2j * np.pi * f
        return (1 + s * 318e-6) / ((1 + s * 3180e-6) * (1 + s * 75e-6))
    treble = 1j * frequencies / 15000
    bass = 1j * frequencies / 18
    return (equalisation(frequencies) / abs(equalisation(1000))
            / (1 + treble / 0.9 + treble ** 2) * bass ** 2 / (1 + bass / 0.7 + bass ** 2))


def played(velocity):
    """A groove's velocity as it leaves the phono stage, with room for the response to die away."""
    size = 2 * len(velocity) + RATE // 4
    spectrum = np.fft.rfft(velocity, size)
    response = playback_response(np.fft.rfftfreq(size, 1 / RATE))
    return np.fft.irfft(spectrum * response, size)[:len(velocity)]


# --- Noise that loops -------------------------------------------------------------------------------------------

def looping_noise(random, frames, level_at):
    """Noise with period `frames` and the spectrum `level_at` (frequency in Hz to amplitude).

    Plain noise swells and ebbs at random, and once it repeats the ear learns that pattern quickly. So the level of
    every octave is evened out over time, in turn with restoring the spectrum.
    """
    frequencies = np.fft.rfftfreq(frames, 1 / RATE)
    target = np.zeros(len(frequencies))
    target[1:] = level_at(frequencies[1:])
    spectrum = target * np.exp(2j * np.pi * random.random_sample(len(frequencies)))
    octaves = np.log2(np.maximum(frequencies, 1) / 40)
    bands = [np.clip(1 - abs(octaves - band), 0, 1) for band in range(1, 9)]
    bands[0][octaves < 1] = 1
    bands[-1][octaves > 8] = 1
    smoothing = np.exp(-0.5 * (frequencies / 7) ** 2)
    for _ in range(12):
        steady = np.zeros(frames)
        for band in bands:
            part = np.fft.irfft(spectrum * band, frames)
            power = np.fft.irfft(np.fft.rfft(part ** 2) * smoothing, frames)
            steady += part / np.sqrt(np.maximum(power / power.mean(), 0.1))
        spectrum = np.fft.rfft(steady)
        spectrum *= target / np.maximum(abs(spectrum), 1e-12)
    return np.fft.irfft(spectrum, frames)


def at_level(signal, level):
    """Scales to an effective value of `level` dB below full scale."""
    return signal * decibels(level) / np.sqrt(np.mean(signal ** 2))


def mechanical_bed():
    """Rumble of motor and bearing, and the surface of the groove with its fine crackle."""
    random = np.random.RandomState(331)

    def rumble(f):
        bearing = (f / 11) ** 2 / np.sqrt((1 - (f / 11) ** 2) ** 2 + (f / 11 / 1.2) ** 2) / (1 + (f / 22) ** 2)
        motor = sum(level / (1 + ((f - tone) / 0.8) ** 2) for tone, level in ((30, 0.5), (60, 0.16), (120, 0.05)))
        return (bearing + motor) / (1 + (f / 160) ** 3)

    def surface(f):
        return (1 / np.sqrt(f)) * (f / 60) / np.sqrt(1 + (f / 60) ** 2) / (1 + (f / 11000) ** 4)

    def fine_crackle():
        velocity = np.zeros(MECHANICAL_FRAMES)
        count = 900  # evenly strewn and all of like size: a single loud tick would give the loop away
        places = (np.arange(count) + random.random_sample(count)) * MECHANICAL_FRAMES / count
        velocity[places.astype(int)] = random.choice((-1, 1), count) * random.uniform(0.4, 1, count)
        frequencies = np.fft.rfftfreq(MECHANICAL_FRAMES, 1 / RATE)
        spectrum = np.fft.rfft(velocity) * playback_response(frequencies) * np.minimum(frequencies / 900, 1)
        return np.fft.irfft(spectrum, MECHANICAL_FRAMES)

    # A stylus feels sideways movement alike in both channels, and up and down with opposite signs.
    sideways = at_level(looping_noise(random, MECHANICAL_FRAMES, rumble), -44)
    vertical = at_level(looping_noise(random, MECHANICAL_FRAMES, rumble), -48)
    shared = at_level(looping_noise(random, MECHANICAL_FRAMES, surface), -54)
    shared_crackle = at_level(fine_crackle(), -60)
    channels = []
    for side in (1, -1):
        own = at_level(looping_noise(random, MECHANICAL_FRAMES, surface), -49)
        own_crackle = at_level(fine_crackle(), -57)
        channels.append(sideways + side * vertical + shared + own + shared_crackle + own_crackle)
    return np.stack(channels, axis=1)


def electrical_bed():
    """Thirteen periods of mains hum with its harmonics, and a little hiss.

    The player interpolates between neighbours and so never reaches the last value: that one repeats the first.
    """
    random = np.random.RandomState(60)
    period = ELECTRICAL_FRAMES - 1
    time = np.arange(period) / period
    # Odd harmonics of the transformer's field, even ones of the rectifier's charging pulses.
    levels = (-45, -50, -49, -60, -56, -63, -60, -69, -65, -72, -69, -77, -74, -80, -78, -84, -82, -87, -85, -90)
    hum = sum(decibels(level) * np.sin(2 * np.pi * (13 * number * time + random.random_sample()))
              for number, level in enumerate(levels, 1))
    hiss = at_level(looping_noise(random, period, lambda f: (f / 400) / np.sqrt(1 + (f / 400) ** 2)
                                  / (1 + (f / 13000) ** 4)), -69)
    loop = hum + hiss
    return np.append(loop, loop[0])


# --- Single events ----------------------------------------------------------------------------------------------

def bump(frames, start, width, lean=0.3):
    """A smooth hill of `width` ms that begins `start` ms into the recording; `lean` places its top."""
    time = (np.arange(frames) * 1000 / RATE - start) / width
    rising = np.where((time > 0) & (time < lean), np.sin(np.pi / 2 * np.clip(time / lean, 0, 1)) ** 2, 0)
    falling = np.where((time >= lean) & (time < 1),
                       np.cos(np.pi / 2 * np.clip((time - lean) / (1 - lean), 0, 1)) ** 2, 0)
    return rising + falling


def swing(frames, start, pitch, decay):
    """The stylus swings back into the groove: a damped sine of `pitch` Hz that falls to 1/e in `decay` ms."""
    time = np.maximum(np.arange(frames) * 1000 / RATE - start, 0)
    return np.sin(2 * np.pi * pitch * time / 1000) * np.exp(-time / decay) * (1 - np.exp(-time / 0.15))


def tick(frames, start, width, size=1.0, body=0.025, pitch=150, decay=4.0):
    """A particle of dust: the stylus climbs over it, which takes `width` ms, and then swings for a moment."""
    climb = np.diff(bump(frames, start, width), prepend=0)
    return size * (climb / abs(climb).max() + body * swing(frames, start, pitch, decay))


def crackle(random, frames, count, begin, end, widths=(0.08, 0.3), sizes=0.7, fading=0.0):
    """`count` small ticks at random between `begin` and `end` ms, smaller towards the end with `fading`."""
    velocity = np.zeros(frames)
    for start in np.sort(random.uniform(begin, end, count)):
        size = random.choice((-1, 1)) * min(random.lognormal(0, sizes), 3.5)
        size *= np.exp(-fading * (start - begin) / (end - begin))
        velocity += tick(frames, start, random.uniform(*widths), size, 0.015, random.uniform(120, 320), 2.5)
    return velocity


def dust():
    """Thirteen particles, each with its own character."""
    random = np.random.RandomState(13)
    n = DUST_FRAMES
    events = (
        # A single dry tick.
        (-14, tick(n[0], 1, 0.12)),
        # Two ticks, the second one duller.
        (-15, tick(n[1], 1, 0.16) - tick(n[1], 36, 0.35, 0.55)),
        # A soft pop.
        (-18, tick(n[2], 1, 1.5, body=0.12, pitch=95, decay=7)),
        # A fine bright tick with a shadow.
        (-20, tick(n[3], 1, 0.08, body=0.01) + tick(n[3], 12.5, 0.07, 0.3, 0.01)),
        # A burst of crackle that dies away.
        (-15, crackle(random, n[4], 22, 1, 150, fading=2.2)),
        # Sparse crackle, each tick on its own.
        (-17, tick(n[5], 1, 0.14, 1.2) + crackle(random, n[5], 9, 25, 245, (0.1, 0.5))),
        # A pop that pulls fine crackle behind it.
        (-13, tick(n[6], 1, 0.8, 2.2, 0.07, 110, 6) + crackle(random, n[6], 16, 8, 130, (0.07, 0.2), 0.5, 1.5)),
        # Three ticks, ever closer together.
        (-16, tick(n[7], 1, 0.25, 0.6) - tick(n[7], 71, 0.2, 0.8) + tick(n[7], 107, 0.15)),
        # A dull knock, as of a fibre that lets go.
        (-17, tick(n[8], 1, 2.6, 1.0, 0.25, 70, 9) + tick(n[8], 3.4, 0.2, 0.4)),
        # A fibre dragged along: dense and soft.
        (-22, crackle(random, n[9], 60, 1, 125, (0.12, 0.45), 0.35, 0.8)),
        # A hard crack with two late splinters.
        (-12, tick(n[10], 1, 0.3, 1.6, 0.05, 180, 5) - tick(n[10], 2.1, 0.12, 0.9) + tick(n[10], 58, 0.12, 0.3)
         - tick(n[10], 103, 0.1, 0.2)),
        # Two groups of crackle.
        (-17, crackle(random, n[11], 9, 1, 38, fading=1) + crackle(random, n[11], 7, 118, 170, (0.1, 0.4), fading=1)),
        # Two ticks so close that they sound as one rough one.
        (-15, tick(n[12], 1, 0.22) - tick(n[12], 4.6, 0.3, 0.9)),
    )
    return [finished(played(velocity), level) for level, velocity in events]


def scratches():
    """The stylus is thrown out of the groove and back. The music is silent meanwhile, so a scratch fills its time.

    It is louder on the wall of the groove that the stylus hits first: the left one, or the right one (`hit` -1).
    """
    random = np.random.RandomState(78)
    results = []
    for frames, level, width, pitch, decay, hit in zip(SCRATCH_FRAMES, (-9, -11, -8), (0.4, 0.2, 0.7),
                                                       (620, 980, 430), (4.5, 2.5, 6), (1, -1, 1)):
        length = frames * 1000 / RATE
        shared = tick(frames, 0.4, width, 1.8, 0.22, pitch, decay)
        channels = []
        for side in (hit, -hit):
            own = tick(frames, 0.4 + 0.07 * (side < 0), width * 0.6, side * 0.9, 0.3, pitch * 1.31,
                       decay * 0.8)
            time = np.maximum(np.arange(frames) * 1000 / RATE - 0.4, 0)
            scrape = np.diff(random.standard_normal(frames), prepend=0) * np.exp(-time / (0.28 * length)) * (time > 0)
            splinters = crackle(random, frames, max(3, int(length / 5)), 2, 0.8 * length, fading=1.5)
            channels.append(played(shared + own + 0.45 * scrape + 0.5 * splinters))
        results.append(finished(np.stack(channels, axis=1), level))
    return results


def finished(signal, peak):
    """Scales the highest peak to `peak` dB and lets the last eighth, at most 12 ms, fade to silence."""
    fade = min(len(signal) // 8, RATE * 12 // 1000)
    shape = np.ones(len(signal))
    shape[-fade:] = np.cos(np.pi / 2 * np.arange(1, fade + 1) / fade) ** 2
    signal = signal * (shape if signal.ndim == 1 else shape[:, None])
    return signal * decibels(peak) / abs(signal).max()


def main():
    folder = sys.argv[1] if len(sys.argv) > 1 else os.path.dirname(os.path.abspath(__file__))
    recordings = {"Mechanical": mechanical_bed(), "Electrical": electrical_bed()}
    recordings.update((f"Dust{i}", recording) for i, recording in enumerate(dust()))
    recordings.update((f"Scratch{i}", recording) for i, recording in enumerate(scratches()))
    for name, recording in recordings.items():
        np.round(recording * 32768).astype("<i2").tofile(os.path.join(folder, name + ".pcm"))


if __name__ == "__main__":
    main()
