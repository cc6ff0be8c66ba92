// Stored forms as bytes that a test writes out: hex("00 08") + "Arial".
#pragma once
#include <doctest/doctest.h>

#include "framework/files/memory_file.h"
#include "framework/objects/archive.h"
#include "framework/objects/record_stream.h"
#include "support/hex.h"

namespace stored {

constexpr uint16_t kDefaultVersion = 0x700;  // records of this version leave it out

inline constexpr auto& hex = bytesOfHex;

// The bytes that write(stream) gives, and the code that read(stream) answers.
template <class Write>
std::string asRecords(Write write) {
  vr::QMMemFile file;
  vr::QMTSLVStream stream(&file, kDefaultVersion);
  REQUIRE_FALSE(write(stream));
  REQUIRE_FALSE(stream.Flush());
  return file.GetBytes();
}
template <class Read>
uint32_t fromRecords(std::string bytes, Read read) {
  vr::QMMemFile file(std::move(bytes));
  vr::QMTSLVStream stream(&file, kDefaultVersion);
  return read(stream).value;
}

template <class Write>
std::string asArchive(Write write) {
  vr::QMMemFile file;
  vr::QMArchive archive(file, vr::QMArchive::store);
  REQUIRE_FALSE(write(archive));
  REQUIRE_FALSE(archive.Close());
  return file.GetBytes();
}
template <class Read>
uint32_t fromArchive(std::string bytes, Read read) {
  vr::QMMemFile file(std::move(bytes));
  vr::QMArchive archive(file, vr::QMArchive::load);
  return read(archive).value;
}

// How an archive names the class of an object when it first comes.
inline std::string newClass(std::string_view name) {
  return hex("FF FF 00 00") + char(name.size()) + '\0' + std::string(name);
}

}  // namespace stored
