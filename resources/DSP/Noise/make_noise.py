#!/usr/bin/env python3
"""Makes the noises of the record simulation: the recordings that lie beside this script.

    make_noise.py [FOLDER]

It needs nothing but Python itself, and half a minute. Every number comes from fixed seeds, so each run writes the
same files.

All are signed 16-bit little-endian PCM at 44100 Hz without a header; scratches and the mechanical bed have two
interleaved channels. Signals are lists of samples.

Levels: at a gain of 0 dB the beds lie some 40 dB below full scale, as on a worn but playable record, dust peaks at
-24 to -12 dB and a scratch, which takes the place of the music, at about -9 dB. So the top of each gain's range is
far too much, as it should be, and nothing in the recordings themselves is near the limits of 16 bits.
"""
import array
import bisect
import cmath
import functools
import math
import os
import random
import sys

RATE = 44100

MECHANICAL_FRAMES = 62465
ELECTRICAL_FRAMES = 9552
DUST_FRAMES = (3689, 5889, 5889, 4352, 9216, 12289, 8961, 9473, 5505, 7169, 7680, 9856, 5760)
SCRATCH_FRAMES = (1808, 919, 2124)


def decibels(value):
    return 10 ** (value / 20)


def mix(*signals):
    return [sum(samples) for samples in zip(*signals)]


def scaled(signal, gain):
    return [sample * gain for sample in signal]


def at_level(signal, level):
    """Scales to an effective value of `level` dB below full scale."""
    return scaled(signal, decibels(level) / math.sqrt(sum(sample ** 2 for sample in signal) / len(signal)))


# --- Frequencies ------------------------------------------------------------------------------------------------

@functools.lru_cache(maxsize=None)
def turns(count, sign):
    return [cmath.rect(1, sign * 2 * math.pi * i / count) for i in range(count // 2)]


def transform(values, sign):
    """The Fourier transform of a power of two of values (`sign` -1), or its inverse times their count (1)."""
    count = len(values)
    if count == 1:
        return values
    even = transform(values[::2], sign)
    odd = [value * turn for value, turn in zip(transform(values[1::2], sign), turns(count, sign))]
    return [a + b for a, b in zip(even, odd)] + [a - b for a, b in zip(even, odd)]


def room_for(count):
    """The next power of two."""
    return 1 << (count - 1).bit_length()


def ring_transform(values, frames):
    """One period, of any number of `frames`, of the sum of harmonics with the given amplitudes, from 0 upwards."""
    def chirp(i):
        return cmath.rect(1, math.pi * (i * i % (2 * frames)) / frames)
    # Bluestein's way: a convolution with a chirp, for which a power of two of values will do.
    size = room_for(frames + len(values))
    source = [value * chirp(i) for i, value in enumerate(values)] + [0] * (size - len(values))
    chirps = [chirp(i if i < frames else size - i).conjugate() for i in range(size)]
    product = [a * b for a, b in zip(transform(source, -1), transform(chirps, -1))]
    return [value * chirp(i) / size for i, value in enumerate(transform(product, 1)[:frames])]


# --- Playback chain ---------------------------------------------------------------------------------------------

def playback_response(frequency):
    """What pickup and phono stage make of the groove's velocity: the phono equalisation (3180, 318 and 75 us, 1 at
    1 kHz), the pickup's treble resonance at 15 kHz and the fall below the bass range."""
    def equalisation(f):
        s = 2j * math.pi * f
        return (1 + s * 318e-6) / ((1 + s * 3180e-6) * (1 + s * 75e-6))
    treble = 1j * frequency / 15000
    bass = 1j * frequency / 18
    return (equalisation(frequency) / abs(equalisation(1000))
            / (1 + treble / 0.9 + treble ** 2) * bass ** 2 / (1 + bass / 0.7 + bass ** 2))


def played(velocity):
    """A groove's velocity as it leaves the phono stage, with room for the response to die away."""
    size = room_for(len(velocity) + RATE // 4)
    spectrum = transform(velocity + [0] * (size - len(velocity)), -1)
    half = [value * playback_response(i * RATE / size) for i, value in enumerate(spectrum[:size // 2])]
    return [2 * value.real / size for value in transform(half + [0] * (size // 2), 1)[:len(velocity)]]


# --- Noise that loops -------------------------------------------------------------------------------------------

def hearing_band(frequency):
    """The ear's own scale: what lies a unit apart is heard separately."""
    return 21.4 * math.log10(1 + 0.00437 * frequency)


def steady(lines, frames):
    """A band of lines, changed so that its level holds over the loop: what varies within 30 ms may remain."""
    size = room_for(len(lines))
    wave = transform(lines + [0] * (size - len(lines)), 1)
    powers = [abs(value) ** 2 for value in wave]
    reach = max(1, round(0.015 * RATE * size / frames))
    mean = sum(powers) / size * (2 * reach + 1)
    nearby = sum(powers[-reach:]) + sum(powers[:reach])
    for i in range(size):
        nearby += powers[(i + reach) % size]
        wave[i] /= size * math.sqrt(max(nearby / mean, 0.1))
        nearby -= powers[i - reach]
    return transform(wave, -1)[:len(lines)]


def random_lines(noise, frames, level_at):
    """The harmonics of a loop of noise with the spectrum `level_at` (frequency in Hz to amplitude)."""
    return [cmath.rect(level_at(i * RATE / frames) if i else 0, noise.uniform(0, 2 * math.pi))
            for i in range(frames // 2 + 1)]


def looping_noise(lines, frames):
    """Noise with a period of `frames` that has the levels of `lines`, and their phases to begin with.

    Plain noise swells and ebbs at random, and once it repeats the ear learns that pattern quickly. So the level of
    everything that is heard separately is evened out over time, in turn with restoring the spectrum.
    """
    places = [hearing_band(i * RATE / frames) for i in range(len(lines))]
    bands = []
    for centre in (i / 2 for i in range(int(2 * places[-1]) + 2)):
        first, last = bisect.bisect(places, centre - 1), bisect.bisect_left(places, centre + 1)
        if first < last:
            bands.append((first, [1 - abs(place - centre) for place in places[first:last]]))
    for _ in range(6):
        evened = [0] * len(lines)
        for first, weights in bands:
            part = [line * weight for line, weight in zip(lines[first:], weights)]
            for i, line in enumerate(steady(part, frames), first):
                evened[i] += line
        lines = [cmath.rect(abs(line), cmath.phase(even)) for line, even in zip(lines, evened)]
    return [value.real for value in ring_transform(lines, frames)]


def rumble(f):
    """Motor and bearing, of which the phono stage lets pass what can be heard."""
    bearing = 1 / (1 + (f / 75) ** 2)
    motor = sum(level / (1 + ((f - tone) / 0.8) ** 2) for tone, level in ((30, 1.5), (60, 0.8), (120, 0.4)))
    return (bearing + motor) * (f / 22) ** 3 / (1 + (f / 22) ** 3)


def surface(f):
    return (f / 60) / math.hypot(1, f / 60) / math.sqrt(f) / (1 + (f / 11000) ** 4)


def fine_crackle(noise):
    """The harmonics of 900 grains, evenly strewn and of like size: a single loud tick would give the loop away."""
    count = 900
    velocity = [0] * MECHANICAL_FRAMES
    for i in range(count):
        place = int((i + noise.random()) * MECHANICAL_FRAMES / count)
        velocity[place] = noise.choice((-1, 1)) * noise.uniform(0.4, 1)
    lines = ring_transform(velocity, MECHANICAL_FRAMES)[:MECHANICAL_FRAMES // 2 + 1]
    frequencies = (i * RATE / MECHANICAL_FRAMES for i in range(len(lines)))
    return [line.conjugate() * playback_response(f) * min(f / 900, 1) for line, f in zip(lines, frequencies)]


def mechanical_bed():
    """Rumble of the player, and the surface of the groove with its fine crackle."""
    noise = random.Random(331)

    def movement(rumble_level, surface_level, crackle_level):
        return mix(scaled(random_lines(noise, MECHANICAL_FRAMES, rumble), rumble_level),
                   scaled(random_lines(noise, MECHANICAL_FRAMES, surface), surface_level),
                   scaled(fine_crackle(noise), crackle_level))

    # A stylus feels sideways movement alike in both channels, and up and down with opposite signs.
    sideways = movement(0.58, 0.77, 0.0012)
    vertical = movement(0.26, 0.63, 0.0009)
    return [at_level(looping_noise(mix(sideways, scaled(vertical, side)), MECHANICAL_FRAMES), -41)
            for side in (1, -1)]


def electrical_bed():
    """Thirteen periods of mains hum with its harmonics, and a little hiss.

    The player interpolates between neighbours and so never reaches the last value: that one repeats the first.
    """
    noise = random.Random(60)
    period = ELECTRICAL_FRAMES - 1
    # Odd harmonics of the transformer's field, even ones of the rectifier's charging pulses.
    levels = (-45, -50, -49, -60, -56, -63, -60, -69, -65, -72, -69, -77, -74, -80, -78, -84, -82, -87, -85, -90)
    hum = [0] * (13 * len(levels) + 1)
    hum[13::13] = [cmath.rect(decibels(level), noise.uniform(0, 2 * math.pi)) for level in levels]
    hiss = random_lines(noise, period, lambda f: f / math.hypot(400, f) / (1 + (f / 13000) ** 4))
    loop = mix([value.real for value in ring_transform(hum, period)], at_level(looping_noise(hiss, period), -69))
    return loop + loop[:1]


# --- Single events ----------------------------------------------------------------------------------------------

def bump(position, lean=0.3):
    """A smooth hill from 0 to 1; `lean` places its top."""
    if not 0 < position < 1:
        return 0
    way = position / lean if position < lean else (1 - position) / (1 - lean)
    return math.sin(math.pi / 2 * way) ** 2


def swing(time, pitch, decay):
    """The stylus swings back into the groove: a damped sine of `pitch` Hz that falls to 1/e in `decay` ms."""
    if time < 0:
        return 0
    return math.sin(2 * math.pi * pitch * time / 1000) * math.exp(-time / decay) * (1 - math.exp(-time / 0.15))


def times(frames, start):
    """The time of each frame in ms, counted from `start`."""
    return [i * 1000 / RATE - start for i in range(frames)]


def tick(frames, start, width, size=1.0, body=0.025, pitch=150, decay=4.0):
    """A particle of dust: the stylus climbs over it, which takes `width` ms, and then swings for a moment."""
    hill = [bump(time / width) for time in times(frames, start)]
    climb = [to - by for by, to in zip([0] + hill, hill)]
    steepest = max(map(abs, climb))
    return [size * (step / steepest + body * swing(time, pitch, decay))
            for step, time in zip(climb, times(frames, start))]


def crackle(noise, frames, count, begin, end, widths=(0.08, 0.3), spread=0.7, fading=0.0):
    """`count` small ticks at random between `begin` and `end` ms, smaller towards the end with `fading`."""
    ticks = []
    for _ in range(count):
        start = noise.uniform(begin, end)
        size = noise.choice((-1, 1)) * min(noise.lognormvariate(0, spread), 3.5)
        size *= math.exp(-fading * (start - begin) / (end - begin))
        ticks.append(tick(frames, start, noise.uniform(*widths), size, 0.015, noise.uniform(120, 320), 2.5))
    return mix(*ticks)


def dust():
    """Thirteen particles, each with its own character."""
    noise = random.Random(13)
    n = DUST_FRAMES
    events = (
        # A single dry tick.
        (-14, tick(n[0], 1, 0.12)),
        # Two ticks, the second one duller.
        (-15, mix(tick(n[1], 1, 0.16), tick(n[1], 36, 0.35, -0.55))),
        # A soft pop.
        (-18, tick(n[2], 1, 1.5, body=0.12, pitch=95, decay=7)),
        # A fine bright tick with a shadow.
        (-20, mix(tick(n[3], 1, 0.08, body=0.01), tick(n[3], 12.5, 0.07, 0.3, 0.01))),
        # A burst of crackle that dies away.
        (-15, crackle(noise, n[4], 22, 1, 150, fading=2.2)),
        # Sparse crackle, each tick on its own.
        (-17, mix(tick(n[5], 1, 0.14, 1.2), crackle(noise, n[5], 9, 25, 245, (0.1, 0.5)))),
        # A pop that pulls fine crackle behind it.
        (-13, mix(tick(n[6], 1, 0.8, 2.2, 0.07, 110, 6), crackle(noise, n[6], 16, 8, 130, (0.07, 0.2), 0.5, 1.5))),
        # Three ticks, ever closer together.
        (-16, mix(tick(n[7], 1, 0.25, 0.6), tick(n[7], 71, 0.2, -0.8), tick(n[7], 107, 0.15))),
        # A dull knock, as of a fibre that lets go.
        (-17, mix(tick(n[8], 1, 2.6, 1.0, 0.25, 70, 9), tick(n[8], 3.4, 0.2, 0.4))),
        # A fibre dragged along: dense and soft.
        (-22, crackle(noise, n[9], 60, 1, 125, (0.12, 0.45), 0.35, 0.8)),
        # A hard crack with two late splinters.
        (-12, mix(tick(n[10], 1, 0.3, 1.6, 0.05, 180, 5), tick(n[10], 2.1, 0.12, -0.9), tick(n[10], 58, 0.12, 0.3),
                  tick(n[10], 103, 0.1, -0.2))),
        # Two groups of crackle.
        (-17, mix(crackle(noise, n[11], 9, 1, 38, fading=1),
                  crackle(noise, n[11], 7, 118, 170, (0.1, 0.4), fading=1))),
        # Two ticks so close that they sound as one rough one.
        (-15, mix(tick(n[12], 1, 0.22), tick(n[12], 4.6, 0.3, -0.9))),
    )
    return [finished([played(velocity)], level) for level, velocity in events]


def scrape(noise, frames, start):
    """Rough noise that dies away, without the bass that the phono stage would blow up."""
    signal, bass = [], 0
    for time in times(frames, start):
        grain = noise.gauss(0, 1)
        bass += 0.05 * (grain - bass)
        signal.append((grain - bass) * math.exp(-time * RATE / 1000 / frames) if time > 0 else 0)
    return signal


def scratches():
    """The stylus is thrown out of the groove and back: a crack, a short ring and a scrape.

    The music is silent meanwhile. So the scrape fills that time, or one would hear a hole.
    """
    noise = random.Random(78)
    results = []
    # The wall of the groove that the stylus hits first sounds louder: the left one, or the right one (`hit` -1).
    for frames, level, width, pitch, decay, hit in zip(SCRATCH_FRAMES, (-9, -11, -8), (0.4, 0.2, 0.7),
                                                       (620, 980, 430), (3, 2, 4), (1, -1, 1)):
        shared = mix(tick(frames, 0.4, width, 1.8, 0.12, pitch, decay), scaled(scrape(noise, frames, 0.4), 0.38))
        length = frames * 1000 / RATE
        channels = []
        for side in (hit, -hit):
            own = tick(frames, 0.4 + 0.07 * (side < 0), width * 0.6, side * 0.9, 0.16, pitch * 1.31, decay * 0.8)
            splinters = crackle(noise, frames, max(3, int(length / 5)), 2, 0.8 * length, fading=1.5)
            own_scrape = scaled(scrape(noise, frames, 0.4), 0.45)
            channels.append(played(mix(shared, own, own_scrape, scaled(splinters, 0.5))))
        results.append(finished(channels, level))
    return results


def finished(channels, peak):
    """Scales the highest peak to `peak` dB and lets the last eighth, at most 12 ms, fade to silence."""
    frames = len(channels[0])
    fade = min(frames // 8, RATE * 12 // 1000)
    gain = decibels(peak) / max(abs(sample) for channel in channels for sample in channel)
    shape = [gain * math.sin(math.pi / 2 * min((frames - 1 - i) / fade, 1)) ** 2 for i in range(frames)]
    return [[sample * level for sample, level in zip(channel, shape)] for channel in channels]


def write(path, channels):
    samples = array.array("h", (round(sample * 32768) for frame in zip(*channels) for sample in frame))
    if sys.byteorder == "big":
        samples.byteswap()
    with open(path, "wb") as file:
        samples.tofile(file)


def main():
    folder = sys.argv[1] if len(sys.argv) > 1 else os.path.dirname(os.path.abspath(__file__))
    recordings = {"Mechanical": mechanical_bed(), "Electrical": [electrical_bed()]}
    recordings.update((f"Dust{i}", recording) for i, recording in enumerate(dust()))
    recordings.update((f"Scratch{i}", recording) for i, recording in enumerate(scratches()))
    for name, channels in recordings.items():
        write(os.path.join(folder, name + ".pcm"), channels)


if __name__ == "__main__":
    main()
