#include "framework/options/options.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "framework/app/system.h"
#include "framework/base/text.h"
#include "platform/base/enum_size.h"
#include "platform/base/error.h"
#include "platform/base/text.h"
#include "platform/system/registry.h"
#include "platform/system/registry_view.h"

namespace vr {
namespace {

void skipToNumber(std::string_view& text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
  dropBeginning(text, "+");
}

// Takes one number of a list from the text, with its comma. False: no other one can follow.
template <class T>
bool takeListed(std::string_view& text, T& number) {
  skipToNumber(text);
  T found{};
  auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), found);
  if (failure != std::errc() || !std::isfinite(found)) return false;
  number = found;
  text.remove_prefix(size_t(end - text.data()));
  return dropBeginning(text, ",");
}

template <class T, class... Format>
std::string numberText(T number, Format... format) {
  char text[32];
  return {text, std::to_chars(text, std::end(text), number, format...).ptr};
}

// Options are written when the engine stops, which a read-only registry must not hinder.
void writeOrLose(auto write) try { write(); } catch (const CFileException&) {
}

std::string storedText(std::string_view section, std::string_view name) {
  std::string text;
  ReadProfileString(section, name, text);
  return text;
}

}  // namespace

// ---- Single values

void ReadProfileString(std::string_view section, std::string_view name, std::string& value) {
  value = QMGetAppProfileString(section, name, QMReadMachineString(section, name, value));
}

void ReadProfileInt(std::string_view section, std::string_view name, int32_t& value) {
  value = QMGetAppProfileInt(section, name, QMReadMachineInt(section, name, value));
}

void ReadProfileShort(std::string_view section, std::string_view name, int16_t& value) {
  int32_t wide = value;
  ReadProfileInt(section, name, wide);
  value = int16_t(wide);
}

void ReadProfileFlag(std::string_view section, std::string_view name, bool& value) {
  std::string text = storedText(section, name);
  if (text == "Yes" || text == "No") value = text == "Yes";
}

void ReadProfileHexValue(std::string_view section, std::string_view name, Color& value) {
  std::string stored = storedText(section, name);
  std::string_view text = stored;
  skipToNumber(text);
  bool negative = dropBeginning(text, "-");
  int base = dropBeginning(text, "0x") || dropBeginning(text, "0X") ? 16 : text.starts_with('0') ? 8 : 10;
  uint32_t number = 0;
  std::errc failure = std::from_chars(text.data(), text.data() + text.size(), number, base).ec;
  if (failure == std::errc::result_out_of_range)
    value = Color(UINT32_MAX);
  else if (failure == std::errc() || base == 16)  // "0x" alone begins with a 0
    value = Color(negative ? -number : number);
}

void ReadProfileNumbers(std::string_view section, std::string_view name, Rect& rect,
                        std::span<float> fractions) {
  std::string stored = storedText(section, name);
  std::string_view text = stored;
  for (int32_t* side : {&rect.left, &rect.top, &rect.right, &rect.bottom})
    if (!takeListed(text, *side)) return;
  for (float& fraction : fractions)
    if (!takeListed(text, fraction)) return;
}

void SaveProfileString(std::string_view section, std::string_view name, std::string_view value) {
  writeOrLose([&] { QMWriteAppProfileString(section, name, value); });
}

void SaveProfileInt(std::string_view section, std::string_view name, int32_t value) {
  writeOrLose([&] { QMWriteAppProfileInt(section, name, value); });
}

void SaveProfileShort(std::string_view section, std::string_view name, int16_t value) {
  SaveProfileInt(section, name, value);
}

void SaveProfileFlag(std::string_view section, std::string_view name, bool value) {
  SaveProfileString(section, name, value ? "Yes" : "No");
}

void SaveProfileHexValue(std::string_view section, std::string_view name, Color value) {
  SaveProfileString(section, name, "0x" + numberText(uint32_t(value), 16));
}

void SaveProfileNumbers(std::string_view section, std::string_view name, Rect rect,
                        std::span<const float> fractions) {
  std::string text = numberText(rect.left);
  for (int32_t side : {rect.top, rect.right, rect.bottom}) text += "," + numberText(side);
  for (float fraction : fractions) text += "," + numberText(fraction, std::chars_format::scientific, 6);
  SaveProfileString(section, name, text);
}

int FindOptionWord(std::string_view word, OptionWords words) {
  auto found = std::find(words.begin(), words.end(), word);
  return found == words.end() ? -1 : int(found - words.begin());
}

const char* GetOptionWord(int index, OptionWords words) {
  return size_t(index) < words.size() ? words[size_t(index)] : "";
}

// ---- Rows

namespace {

// A row's value in the registry.
struct Stored {
  const OptionRow& row;
  std::string name;
};

void readText(const Stored& s, std::string& text) {
  ReadProfileString(s.row.section, s.name, text);
  if (s.row.limits.length) text.resize(cutText(text, s.row.limits.length).size());
}

void readInteger(const Stored& s, int32_t& value) {
  const OptionLimits& limits = s.row.limits;
  int32_t stored = value / limits.scale;
  ReadProfileInt(s.row.section, s.name, stored);
  if (stored < limits.lowest) stored = limits.instead;
  value = std::clamp(stored, INT32_MIN / limits.scale, INT32_MAX / limits.scale) * limits.scale;
}
void writeInteger(const Stored& s, int32_t value) {
  SaveProfileInt(s.row.section, s.name, value / s.row.limits.scale);
}

void readColorNumber(const Stored& s, Color& color) {
  auto number = int32_t(color);
  readInteger(s, number);
  color = Color(number);
}
void writeColorNumber(const Stored& s, Color color) {
  writeInteger(s, int32_t(color));
}

void readRectangle(const Stored& s, Rect& rect) {
  ReadProfileNumbers(s.row.section, s.name, rect);
}
void writeRectangle(const Stored& s, Rect rect) {
  SaveProfileNumbers(s.row.section, s.name, rect);
}

void readWord(const Stored& s, int16_t& index) {
  if (int found = FindOptionWord(storedText(s.row.section, s.name), s.row.words); found >= 0)
    index = int16_t(found);
}
void writeWord(const Stored& s, int16_t index) {
  SaveProfileString(s.row.section, s.name, GetOptionWord(index, s.row.words));
}

void readHistory(const Stored& s, OptionHistory& texts) {
  for (size_t i = 0; i < texts.size(); ++i)
    ReadProfileString(s.row.section, s.name + numberText(i), texts[i]);
}
void writeHistory(const Stored& s, const OptionHistory& texts) {
  for (size_t i = 0; i < texts.size(); ++i)
    SaveProfileString(s.row.section, s.name + numberText(i), texts[i]);
}

template <auto function>
constexpr auto plain = [](const Stored& s, auto& value) {
  function(s.row.section, s.name, value);
};

struct Encoding {
  void (*read)(const Stored&, void* field);
  void (*write)(const Stored&, const void* field);
  void (*merge)(void* shared, const void* changed, const void* before);
};

template <class T, auto read, auto write>
constexpr Encoding encoding{
    [](const Stored& s, void* field) { read(s, *static_cast<T*>(field)); },
    [](const Stored& s, const void* field) { write(s, *static_cast<const T*>(field)); },
    [](void* shared, const void* changed, const void* before) {
      const T& value = *static_cast<const T*>(changed);
      if (value != *static_cast<const T*>(before)) *static_cast<T*>(shared) = value;
    },
};

constexpr Encoding kEncodings[] = {
    // in the order of OptionKind
    encoding<std::string, readText, plain<SaveProfileString>>,
    encoding<int32_t, readInteger, writeInteger>,
    encoding<int16_t, plain<ReadProfileShort>, plain<SaveProfileShort>>,
    encoding<bool, plain<ReadProfileFlag>, plain<SaveProfileFlag>>,
    encoding<Color, plain<ReadProfileHexValue>, plain<SaveProfileHexValue>>,
    encoding<Color, readColorNumber, writeColorNumber>,
    encoding<Rect, readRectangle, writeRectangle>,
    encoding<int16_t, readWord, writeWord>,
    encoding<OptionHistory, readHistory, writeHistory>,
};
static_assert(std::size(kEncodings) == enumSize<OptionKind>());

const Encoding& encodingOf(const OptionRow& row) {
  return kEncodings[size_t(row.kind)];
}

const void* fieldOf(const OptionRow& row, const void* group) {
  return row.member(const_cast<void*>(group));
}

}  // namespace

void loadOptions(OptionRows rows, void* group, std::string_view prefix) {
  const RegistryView view;
  for (const OptionRow& row : rows)
    encodingOf(row).read({row, std::string(prefix) + row.name}, row.member(group));
}

void saveOptions(OptionRows rows, const void* group, std::string_view prefix) {
  saveTogether([&] {
    for (const OptionRow& row : rows)
      encodingOf(row).write({row, std::string(prefix) + row.name}, fieldOf(row, group));
  });
}

void mergeOptions(OptionRows rows, void* shared, const void* changed, const void* before) {
  for (const OptionRow& row : rows)
    encodingOf(row).merge(row.member(shared), fieldOf(row, changed), fieldOf(row, before));
}

void saveTogether(const std::function<void()>& save) {
  writeOrLose([&] {
    RegistryChange change(HKEY_CURRENT_USER);
    const RegistryView view;
    save();
    change.commit();
  });
}

}  // namespace vr
