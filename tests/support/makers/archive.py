"""An archive: values one after the other, and objects, which may name each other.

    object    0: none | n: the one with this number | its class, then what it stores
    class     FFFF, schema 2 bytes, length 2 bytes, name | 8000 + n: the one with this number

Each new class and each new object takes the next number, from 1 on.
"""
import struct

from common import CODE_PAGE

NEW_CLASS, KNOWN_CLASS = 0xFFFF, 0x8000


class Stored:
    """An object with its values: a text; a format and its numbers; an object or None; or a list of objects. They can be
    set later, so that objects can name each other."""

    def __init__(self, class_name, *values):
        self.class_name, self.values = class_name, values


class Archive:
    def __init__(self):
        self.data, self.numbers, self.count = bytearray(), {}, 0

    def pack(self, layout, *numbers):
        self.data += struct.pack('<' + layout, *numbers)

    def take_number(self, key):
        self.count += 1
        self.numbers[key] = self.count

    def put(self, *values):
        for value in values:
            if isinstance(value, str):
                text = value.encode(CODE_PAGE)
                assert len(text) < 0xFF
                self.pack(f'B{len(text)}s', len(text), text)
            elif isinstance(value, tuple):
                self.pack(*value)
            elif isinstance(value, list):
                self.pack('i', len(value))
                for item in value:
                    self.put_object(item)
            else:
                self.put_object(value)

    def put_object(self, item):
        if item is None or item in self.numbers:
            self.pack('H', self.numbers.get(item, 0))
            return
        name = item.class_name
        if name in self.numbers:
            self.pack('H', KNOWN_CLASS | self.numbers[name])
        else:
            self.pack(f'3H{len(name)}s', NEW_CLASS, 0, len(name), name.encode())
            self.take_number(name)
        self.take_number(item)
        self.put(*item.values)
