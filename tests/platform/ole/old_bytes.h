// Byte streams as other programs write them.
#pragma once
#include <string>

#include "platform/base/text.h"

struct Bytes : std::string {
  template <class T>
  Bytes& number(T v) {
    append(reinterpret_cast<const char*>(&v), sizeof v);
    return *this;
  }
  Bytes& u16(uint16_t v) { return number(v); }
  Bytes& u32(uint32_t v) { return number(v); }
  Bytes& raw(std::string_view bytes) {
    append(bytes);
    return *this;
  }
  Bytes& counted(std::string_view bytes) { return u32(uint32_t(bytes.size())).raw(bytes); }
  Bytes& text(std::string_view t) { return counted(std::string(t) + '\0'); }  // with its final 0
};

// 2 x 1 pixels, red and blue, without a resolution.
inline std::string smallDib() {
  Bytes b;
  b.u32(40).u32(2).u32(1).u16(1).u16(24);
  for (int i = 0; i < 6; ++i) b.u32(0);
  return b.raw(std::string_view("\x00\x00\xFF\xFF\x00\x00\x00\x00", 8));
}
// An old metafile that fills its window of 100 x 100 with red.
inline std::string smallMetafile() {
  Bytes records;
  auto record = [&](uint16_t function, std::initializer_list<uint16_t> words) {
    records.u32(uint32_t(3 + words.size())).u16(function);
    for (uint16_t w : words) records.u16(w);
  };
  record(0x0103, {8});                     // SetMapMode: anisotropic
  record(0x020B, {0, 0});                  // SetWindowOrg
  record(0x020C, {100, 100});              // SetWindowExt
  record(0x02FC, {0, 0x00FF, 0x0000, 0});  // CreateBrush: solid red
  record(0x012D, {0});                     // SelectObject
  record(0x02FA, {5, 0, 0, 0, 0});         // CreatePen: none
  record(0x012D, {1});
  record(0x041B, {100, 100, 0, 0});  // Rectangle
  record(0x0000, {});
  Bytes file;
  file.u16(1).u16(9).u16(0x300).u32(uint32_t(9 + records.size() / 2)).u16(2).u32(8).u16(0);
  return file.raw(records);
}
