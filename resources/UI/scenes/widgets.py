"""Makes the pictures of the toolkit's own scroll bars and sliders, at 1x and, named "…@2x", at 2x. Needs only Python."""
import os
import struct
import zlib

OUT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "png")
SAMPLES = 4  # along each side of a pixel

GROOVE, RIM = (0x1C, 0x22, 0x30), (0x4A, 0x52, 0x66)
THUMB, THUMB_EDGE = (0xB4, 0xBC, 0xD2), (0x7C, 0x86, 0xA0)
LIT, ARROW = (0x8F, 0xB4, 0xF0), (0xE4, 0xE8, 0xF4)

BAR = 14  # how thick a scroll bar is
SLIDER = 108


def pill(x0, y0, x1, y1, radius=None):
    """A rectangle with round corners, as a test for points."""
    r = min(x1 - x0, y1 - y0) / 2 if radius is None else radius

    def inside(x, y):
        if not (x0 <= x <= x1 and y0 <= y <= y1):
            return False
        dx = max(x0 + r - x, x - (x1 - r), 0)
        dy = max(y0 + r - y, y - (y1 - r), 0)
        return dx * dx + dy * dy <= r * r
    return inside


def triangle(cx, cy, size, up):
    def inside(x, y):
        depth = (y - cy if up else cy - y) + size / 2
        return 0 <= depth <= size and abs(x - cx) <= depth
    return inside


def paint(width, height, scale, layers):
    """Layers of (shape, colour), the lowest first; straight RGBA rows."""
    rows = []
    for py in range(height * scale):
        row = bytearray([0])
        for px in range(width * scale):
            color, alpha = (0.0, 0.0, 0.0), 0.0
            for inside, ink in layers:
                hits = sum(inside((px + (i + .5) / SAMPLES) / scale, (py + (j + .5) / SAMPLES) / scale)
                           for i in range(SAMPLES) for j in range(SAMPLES))
                cover = hits / SAMPLES ** 2
                total = cover + alpha * (1 - cover)
                if total > 0:
                    color = tuple((c * cover + old * alpha * (1 - cover)) / total for c, old in zip(ink, color))
                alpha = total
            row += bytes(int(c + .5) for c in color) + bytes([int(alpha * 255 + .5)])
        rows.append(bytes(row))
    return rows


def save(name, width, height, layers):
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
    for scale in (1, 2):
        header = struct.pack(">IIBBBBB", width * scale, height * scale, 8, 6, 0, 0, 0)
        with open(os.path.join(OUT, name + ("" if scale == 1 else "@2x") + ".png"), "wb") as file:
            file.write(b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", header) +
                       chunk(b"IDAT", zlib.compress(b"".join(paint(width, height, scale, layers)), 9)) +
                       chunk(b"IEND", b""))


def turned(layers):
    return [(lambda x, y, inside=inside: inside(y, x), ink) for inside, ink in layers]


def moved(layers, dy):
    return [(lambda x, y, inside=inside: inside(x, y + dy), ink) for inside, ink in layers]


def pieces(name, width, outer, inner):
    """The two ends and the filling of an upright pill with a border."""
    end, long = width // 2, 4 * width
    body = [(pill(0, 0, width, long), outer), (pill(1, 1, width - 1, long - 1), inner)]
    for part, length, layers in (("Top", end, body), ("Bottom", end, moved(body, long - end)),
                                 ("VFill", 1, moved(body, 2 * width))):
        save("ScrollBar_" + name + part, width, length, layers)
    for part, length, layers in (("Left", end, body), ("Right", end, moved(body, long - end)),
                                 ("HFill", 1, moved(body, 2 * width))):
        save("ScrollBar_" + name + part, length, width, turned(layers))


for name, up, sideways in (("Up", True, False), ("Down", False, False), ("Left", True, True), ("Right", False, True)):
    button = [(pill(0, 0, BAR, BAR, 3), RIM), (pill(1, 1, BAR - 1, BAR - 1, 2), GROOVE),
              (triangle(BAR / 2, BAR / 2, 4, up), ARROW)]
    save("ScrollBar_Arrow" + name, BAR, BAR, turned(button) if sideways else button)
pieces("Track", BAR, RIM, GROOVE)
pieces("Thumb", BAR - 4, THUMB_EDGE, THUMB)
for name in ("Left", "Center"):
    save(f"Slider_{name}_Background", SLIDER, BAR, [(pill(0, 0, SLIDER, BAR), RIM), (pill(1, 1, SLIDER - 1, BAR - 1), GROOVE)])
    save(f"Slider_{name}_Overlay", SLIDER, BAR, [(pill(3, 3, SLIDER - 3, BAR - 3), LIT)])
