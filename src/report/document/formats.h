// The three numberings of "older" and "current".
#pragma once
#include <compare>
#include <cstdint>

namespace vr {

enum class FileFormat : uint16_t { Older = 0x700, Current = 0x800 };  // what callers ask for
enum class SaveFormat : uint16_t { Older = 0x701, Current = 0x801 };  // for record streams and record sets
// For one stream of saved data: it is compressed as a whole, or each page by itself.
enum class Layout : uint16_t { Whole = 0x700, Blocked = 0x800 };

constexpr SaveFormat saveFormatOf(FileFormat format) {
  return format == FileFormat::Older ? SaveFormat::Older : SaveFormat::Current;
}

struct FileVersion {
  uint16_t major = 0, minor = 0;
  uint8_t letter = 0;
  constexpr auto operator<=>(const FileVersion&) const = default;
  constexpr FileVersion withoutLetter() const { return {major, minor}; }
};
inline constexpr FileVersion kCurrentFileVersion{8, 0, 'a'};
inline constexpr FileVersion kOlderFileVersion{7, 0};
inline constexpr FileVersion kEngineVersion{8, 5};  // for outside libraries; never compared with a file's

}  // namespace vr
