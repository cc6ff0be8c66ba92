// Groups of settings: plain structures whose fields everybody reads and changes, and one row for each value
// that is kept in the registry. A field's initialiser is its default.
//
//   struct SavedDataOptions {
//     bool presorted = false;
//     int32_t MultiplyFontSize = 90;
//   };
//   constexpr OptionRow kSavedDataRows[] = {
//       option<&SavedDataOptions::presorted>("SavedData", "SavingDataInPresortedOrder"),
//       option<&SavedDataOptions::MultiplyFontSize>("SavedData", "MultiplyFontSize"),
//   };
//
//   text        as it is          integer, short   a number       flag        "Yes", "No"
//   hex         "0x969696"        rectangle        "0,0,10,20"    word        one of a list; its index is
//   held
//
// The user's value counts before the machine's, and that before the default. What cannot be read does not
// count.
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "platform/base/types.h"

namespace vr {

enum class OptionKind : uint8_t { Text, Integer, Short, Flag, Hex, Rectangle, Word };
using OptionWords = std::span<const char* const>;

struct OptionLimits {
  int32_t lowest = INT32_MIN;
  int32_t instead = INT32_MIN;  // of a stored value below the lowest
  int32_t scale = 1;            // held values are so many times the stored ones
  uint16_t length = 0;          // the most bytes of a text; 0: any
};

struct OptionRow {
  const char *section, *name;
  OptionKind kind;
  void* (*member)(void* group);
  OptionWords words;
  OptionLimits limits;
};

namespace detail {
template <class T>
constexpr OptionKind optionKind() {
  if constexpr (std::is_same_v<T, std::string>)
    return OptionKind::Text;
  else if constexpr (std::is_same_v<T, bool>)
    return OptionKind::Flag;
  else if constexpr (std::is_same_v<T, int16_t>)
    return OptionKind::Short;
  else if constexpr (std::is_same_v<T, int32_t>)
    return OptionKind::Integer;
  else if constexpr (std::is_same_v<T, Color>)
    return OptionKind::Hex;
  else {
    static_assert(std::is_same_v<T, Rect>);
    return OptionKind::Rectangle;
  }
}
template <class G, class T>
G groupOf(T G::*);
template <class G, class T>
T typeOf(T G::*);
template <auto Member>
void* optionMember(void* group) {
  return &(static_cast<decltype(groupOf(Member))*>(group)->*Member);
}
}  // namespace detail

template <auto Member>
constexpr OptionRow option(const char* section, const char* name, OptionLimits limits = {}) {
  return {
      section, name,  detail::optionKind<decltype(detail::typeOf(Member))>(), detail::optionMember<Member>,
      {},      limits};
}
template <auto Member>
constexpr OptionRow optionWord(const char* section, const char* name,
                               OptionWords words) {  // an int16_t holds it
  static_assert(std::is_same_v<decltype(detail::typeOf(Member)), int16_t>);
  return {section, name, OptionKind::Word, detail::optionMember<Member>, words, {}};
}

using OptionRows = std::span<const OptionRow>;
void loadOptions(OptionRows, void* group);
void saveOptions(OptionRows, const void* group);
// What differs between a group and its copy from before goes into the shared one; the rest there stays.
void mergeOptions(OptionRows, void* shared, const void* changed, const void* before);

int FindOptionWord(std::string_view, OptionWords);  // -1: not in the list
const char* GetOptionWord(int index, OptionWords);  // "" outside the list

// Single values, with the one that is held as the default.
void ReadProfileString(const char* section, const char* name, std::string&);
void ReadProfileInt(const char* section, const char* name, int32_t&);
void ReadProfileShort(const char* section, const char* name, int16_t&);
void ReadProfileFlag(const char* section, const char* name, bool&);
void ReadProfileHexValue(const char* section, const char* name, Color&);
void ReadProfileNumbers(const char* section, const char* name, Rect&);
void SaveProfileString(const char* section, const char* name, std::string_view);
void SaveProfileInt(const char* section, const char* name, int32_t);
void SaveProfileShort(const char* section, const char* name, int16_t);
void SaveProfileFlag(const char* section, const char* name, bool);
void SaveProfileHexValue(const char* section, const char* name, Color);

}  // namespace vr
