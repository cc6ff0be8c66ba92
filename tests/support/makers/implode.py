"""Implodes bytes: literals are plain, and copies come from a window of 4 KB.

A record file keeps a file as a run of records with one tag, each with the imploded bytes of one piece:
    tag 2 bytes, length 2 bytes, data
"""
import struct

WINDOW_BITS = 6  # 4 KB
PIECE = 32760
LENGTH_CODE_SIZES = [2, 3, 3, 3, 4, 4, 4, 5, 5, 5, 5, 6, 6, 6, 7, 7]
LENGTH_BASES = [3, 2, 4, 5, 6, 7, 8, 9, 10, 12, 16, 24, 40, 72, 136, 264]
LENGTH_EXTRA_BITS = [0] * 8 + list(range(1, 9))
DISTANCE_CODE_SIZES = [2] + [4] * 2 + [5] * 4 + [6] * 15 + [7] * 26 + [8] * 16
END = 519  # the length that ends the data
SHORTEST_COPY = 3


def canonical(sizes):
    """The codes as (bits, size): shorter ones first, then by symbol. They are stored first bit first, inverted."""
    codes, code, last = {}, 0, 0
    for size, symbol in sorted((size, symbol) for symbol, size in enumerate(sizes)):
        code <<= size - last
        codes[symbol] = int(format(code, f'0{size}b')[::-1], 2) ^ ((1 << size) - 1), size
        code, last = code + 1, size
    return codes


LENGTH_CODES, DISTANCE_CODES = canonical(LENGTH_CODE_SIZES), canonical(DISTANCE_CODE_SIZES)


class Bits:
    def __init__(self):
        self.value, self.size = 0, 0
        self.bytes = bytearray([0, WINDOW_BITS])

    def put(self, value, size):
        self.value |= value << self.size
        self.size += size
        while self.size >= 8:
            self.bytes.append(self.value & 0xFF)
            self.value >>= 8
            self.size -= 8

    def put_length(self, length):
        code = max((c for c in range(16) if LENGTH_BASES[c] <= length), key=LENGTH_BASES.__getitem__)
        self.put(1, 1)
        self.put(*LENGTH_CODES[code])
        self.put(length - LENGTH_BASES[code], LENGTH_EXTRA_BITS[code])

    def put_copy(self, length, distance):
        self.put_length(length)
        self.put(*DISTANCE_CODES[(distance - 1) >> WINDOW_BITS])
        self.put((distance - 1) & ((1 << WINDOW_BITS) - 1), WINDOW_BITS)


def implode(data):
    bits, seen, at = Bits(), {}, 0
    while at < len(data):
        start, length = seen.get(data[at:at + SHORTEST_COPY], -1), 0
        if start >= 0 and at - start <= 64 << WINDOW_BITS:
            while length < END - 1 and at + length < len(data) and data[start + length] == data[at + length]:
                length += 1
        if length >= SHORTEST_COPY:
            bits.put_copy(length, at - start)
        else:
            length = 1
            bits.put(data[at] << 1, 9)
        for place in range(at, at + length):
            seen[data[place:place + SHORTEST_COPY]] = place
        at += length
    bits.put_length(END)
    bits.put(0, 7)  # fills the last byte
    return bytes(bits.bytes)


def records(tag, data):
    pieces = (implode(data[at:at + PIECE]) for at in range(0, len(data), PIECE))
    return b''.join(struct.pack('<HH', tag, len(piece)) + piece for piece in pieces)
