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
//   kind           held as         stored as
//   Text           std::string     it is
//   Integer        int32_t         a number
//   Short          int16_t         a number, of which the low 16 bits count
//   Flag           bool            "Yes", "No"
//   Hex            Color           "0x969696"; decimal and octal are read too
//   ColorNumber    Color           a number
//   Rectangle      Rect            "0,0,10,20"
//   Word           int16_t         the word at that index of a list
//   History        OptionHistory   texts under the name and a number: "Find0" to "Find14"
//
// The user's value counts before the machine's. When there is none, or it makes no sense, the field stays as
// it is. What cannot be written is lost; nobody is told.
#pragma once
#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "platform/base/types.h"

namespace vr {

enum class OptionKind : uint8_t { Text, Integer, Short, Flag, Hex, ColorNumber, Rectangle, Word, History };
using OptionWords = std::span<const char* const>;
using OptionHistory = std::array<std::string, 15>;

struct OptionLimits {
  int32_t lowest = INT32_MIN;
  int32_t instead = INT32_MIN;  // Replaces a stored value that lies below the lowest.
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
  else if constexpr (std::is_same_v<T, OptionHistory>)
    return OptionKind::History;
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
  constexpr OptionKind kind = detail::optionKind<decltype(detail::typeOf(Member))>();
  return {section, name, kind, detail::optionMember<Member>, {}, limits};
}
template <auto Member>
constexpr OptionRow optionWord(const char* section, const char* name, OptionWords words) {
  static_assert(std::is_same_v<decltype(detail::typeOf(Member)), int16_t>);
  return {section, name, OptionKind::Word, detail::optionMember<Member>, words, {}};
}
template <auto Member>
constexpr OptionRow optionColorNumber(const char* section, const char* name) {
  static_assert(std::is_same_v<decltype(detail::typeOf(Member)), Color>);
  return {section, name, OptionKind::ColorNumber, detail::optionMember<Member>, {}, {}};
}

// The group is of the class that declares the rows' members. The prefix stands before every name.
using OptionRows = std::span<const OptionRow>;
void loadOptions(OptionRows, void* group, std::string_view prefix = {});
void saveOptions(OptionRows, const void* group, std::string_view prefix = {});
// What differs between a group and its copy from before goes into the shared one; the rest there stays.
void mergeOptions(OptionRows, void* shared, const void* changed, const void* before);
void saveTogether(const std::function<void()>& save);  // all that it saves reaches the file in one step

int FindOptionWord(std::string_view, OptionWords);  // Answers -1 if the word is not in the list.
const char* GetOptionWord(int index, OptionWords);  // "" outside the list

// Single values, with the one that is held as the default.
void ReadProfileString(std::string_view section, std::string_view name, std::string&);
void ReadProfileInt(std::string_view section, std::string_view name, int32_t&);
void ReadProfileShort(std::string_view section, std::string_view name, int16_t&);
void ReadProfileFlag(std::string_view section, std::string_view name, bool&);
void ReadProfileHexValue(std::string_view section, std::string_view name, Color&);
void SaveProfileString(std::string_view section, std::string_view name, std::string_view);
void SaveProfileInt(std::string_view section, std::string_view name, int32_t);
void SaveProfileShort(std::string_view section, std::string_view name, int16_t);
void SaveProfileFlag(std::string_view section, std::string_view name, bool);
void SaveProfileHexValue(std::string_view section, std::string_view name, Color);
// A rectangle, and fractions behind it: "0,0,10,20,5.000000e-01". Reading ends at the first that does not
// fit.
void ReadProfileNumbers(std::string_view section, std::string_view name, Rect&, std::span<float> = {});
void SaveProfileNumbers(std::string_view section, std::string_view name, Rect, std::span<const float> = {});

}  // namespace vr
