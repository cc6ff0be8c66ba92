/*
 * Writes the titles and attributes of a graph as lines of text and reads them back. The first line
 * holds the version, and each further one a title or an attribute's key with its fields. Both
 * directions are led by the same field strings: eachField walks such a string and calls
 * FieldWriter, which takes a record's bytes apart, or FieldReader, which puts them together from a
 * LineReader. So a field string must match its record byte for byte. Data values and labels are
 * not written.
 */
#include "plugins/chart/qztsdk80/graph_file.h"

#include <charconv>
#include <cmath>
#include <span>

#include "platform/base/ascii.h"
#include "platform/base/enum_size.h"
#include "platform/base/text.h"
#include "plugins/chart/qztsdk80/graph.h"

namespace vr::chartEngine {
namespace {

constexpr int kGraphVersion = 1;

// Indexed by Title, so the order must be that of the enumerators. The check below sees only a
// wrong count, not a wrong order. Files hold these names, and reading passes over a title whose
// name is not here.
constexpr const char* kTitleNames[] = {"Chart",  "Subtitle", "Footnote",  "Series",
                                       "Groups", "Data",     "SecondData"};
static_assert(std::size(kTitleNames) == kTitles && kTitles == enumSize<Title>());

// A record's fields in their order: b, h and i are numbers of 1, 2 and 4 bytes, d is a double, and a number
// says how many bytes a text has. A comma separates two texts.
template <class>
constexpr const char* kFields = "h";
template <>
constexpr const char* kFields<int32_t> = "i";
template <>
constexpr const char* kFields<Color> = "i";
template <>
constexpr const char* kFields<ChartTypeCode> = "hh";
template <>
constexpr const char* kFields<ChartIndexedValue> = "hh";
template <>
constexpr const char* kFields<ChartDivision> = "hh";
template <>
constexpr const char* kFields<ChartAxisLines> = "hhhhhh";
// Fields follow each other without padding: the first double is taken from byte 2, and the record
// has 18 bytes.
template <>
constexpr const char* kFields<ChartValueRange> = "hdd";
template <>
constexpr const char* kFields<ChartInsets> = "hhhh";
template <>
constexpr const char* kFields<ChartFrame> = "hhhh";
template <>
constexpr const char* kFields<ChartFont> = "32bbh";
// Adds up to 242 bytes: 12 for three numbers, 22 of text, 4 for a number, 196 for three texts and
// 8 for the double. Without the commas the three sizes would be read as one.
template <>
constexpr const char* kFields<ChartNumberFormat> = "iii22i32,79,85d";

struct NamedNumber {
  std::string_view name;
  int16_t number;
  const char* fields;
};
constexpr NamedNumber kAttributeNames[] = {
#define VR_ATTRIBUTE_NAME(name, number, Type) {#name, number, kFields<Type>},
    VR_CHART_ATTRIBUTES(VR_ATTRIBUTE_NAME)
#undef VR_ATTRIBUTE_NAME
};
constexpr NamedNumber kObjectNames[] = {
#define VR_OBJECT_NAME(name, number) {#name, number, nullptr},
    VR_CHART_OBJECTS(VR_OBJECT_NAME)
#undef VR_OBJECT_NAME
};
// Stands before the number of an attribute that has no name, as in Attribute77.
constexpr std::string_view kNamelessAttribute = "Attribute";

const NamedNumber* findNumber(std::span<const NamedNumber> names, int number) {
  for (const NamedNumber& row : names)
    if (row.number == number) return &row;
  return nullptr;
}
const NamedNumber* findName(std::span<const NamedNumber> names, std::string_view name) {
  for (const NamedNumber& row : names)
    if (row.name == name) return &row;
  return nullptr;
}

template <class Number>
void appendNumber(std::string& to, Number value) {
  char digits[32];
  // to_chars writes the shortest digits that read back as the same value, and does not depend on
  // the locale.
  to.append(digits, std::to_chars(digits, digits + sizeof digits, value).ptr);
}

// ---- Texts

void appendQuoted(std::string& to, std::string_view text) {
  constexpr char kHex[] = "0123456789ABCDEF";
  to += '"';
  // A control character becomes \x and two digits, so a line feed is \x0A and can't end the line
  // early. Bytes from 128 up pass unchanged.
  for (char c : text) {
    if (c == '"' || c == '\\') {
      (to += '\\') += c;
    } else if (uint8_t(c) < ' ') {
      ((to += "\\x") += kHex[uint8_t(c) >> 4]) += kHex[c & 15];
    } else {
      to += c;
    }
  }
  to += '"';
}

// What is left of a line. A read that fails leaves nothing, and so do those after it.
class LineReader {
 public:
  explicit LineReader(std::string_view line) : rest_(line) {}
  bool failed() const { return failed_; }
  bool isAtEnd() {
    skipBlanks();
    return rest_.empty();
  }
  std::string_view word() {
    skipBlanks();
    const auto found = rest_.substr(0, rest_.find(' '));
    rest_.remove_prefix(found.size());
    return found;
  }
  template <class Number>
  Number number() {
    Number value{};
    const auto found = word();
    const auto end = std::from_chars(found.data(), found.data() + found.size(), value);
    // The whole word must be a number: 12x fails, as do a value too large for the type and an
    // infinite one.
    if (found.empty() || end.ec != std::errc() || end.ptr != found.data() + found.size() ||
        !std::isfinite(double(value)))
      fail();
    return failed_ ? Number{} : value;
  }
  std::string quoted() {
    skipBlanks();
    std::string text;
    if (rest_.empty() || rest_[0] != '"') return fail(), text;
    size_t at = 1;
    for (; at < rest_.size() && rest_[at] != '"'; ++at) {
      if (rest_[at] != '\\') {
        // Undoes appendQuoted: \x0A gives one byte, and any other character behind a backslash
        // stands for itself.
        text += rest_[at];
      } else if (++at < rest_.size() && rest_[at] == 'x' && at + 2 < rest_.size()) {
        uint8_t code = 0;
        std::from_chars(&rest_[at + 1], &rest_[at + 1] + 2, code, 16);
        text += char(code);
        at += 2;
      } else if (at < rest_.size()) {
        text += rest_[at];
      }
    }
    // The closing quote is missing.
    if (at >= rest_.size()) return fail(), std::string();
    rest_.remove_prefix(at + 1);
    return text;
  }

 private:
  void skipBlanks() { rest_.remove_prefix(std::min(rest_.find_first_not_of(' '), rest_.size())); }
  void fail() {
    failed_ = true;
    // With nothing left, later reads fail as well, so callers need to ask failed() only once,
    // after the last field.
    rest_ = {};
  }
  std::string_view rest_;
  bool failed_ = false;
};

// ---- Records

// Calls `number(size)`, `real()` or `text(size)` for each field.
template <class Fields>
void eachField(const char* fields, Fields& call) {
  for (const char* f = fields; *f; ++f) {
    if (*f == ',') continue;
    if (*f == 'd') {
      call.real();
    } else if (isAsciiDigit(*f)) {
      size_t size = 0;
      // Steps back to the last digit, since the loop moves on by one. "32bbh" thus calls text(32),
      // number(1), number(1) and number(2).
      f = std::from_chars(f, f + std::strlen(f), size).ptr - 1;
      call.text(size);
    } else {
      call.number(*f == 'b' ? 1 : *f == 'h' ? 2 : 4);
    }
  }
}

// Nothing here checks the length: `from` must have all the bytes that the field string names.
struct FieldWriter {
  std::string& to;
  const char* from;
  template <class Value>
  Value take() {
    Value value;
    // Copied, because a field may lie at an address that does not suit its type.
    std::memcpy(&value, from, sizeof value);
    from += sizeof value;
    return value;
  }
  void number(size_t size) {
    appendNumber(to += ' ', size == 1 ? take<uint8_t>() : size == 2 ? take<int16_t>() : take<int32_t>());
  }
  void real() { appendNumber(to += ' ', take<double>()); }
  void text(size_t size) {
    std::string_view all(from, size);
    // Drops the zeros that fill up the field; for a field of zeros only, npos + 1 is 0 and the
    // text is empty. FieldReader puts them back.
    appendQuoted(to += ' ', all.substr(0, all.find_last_not_of('\0') + 1));
    from += size;
  }
};

struct FieldReader {
  LineReader& line;
  std::string bytes;
  template <class Value>
  void add(Value value) {
    bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
  }
  void number(size_t size) {
    if (size == 1)
      add(line.number<uint8_t>());
    else if (size == 2)
      add(line.number<int16_t>());
    else
      add(line.number<int32_t>());
  }
  void real() { add(line.number<double>()); }
  void text(size_t size) {
    std::string text = line.quoted();
    // Fills up with zeros or cuts to the field's size. The last byte is then set to 0, so a text
    // of 32 bytes keeps at most 31 characters.
    text.resize(size);
    if (size) text.back() = 0;
    bytes += text;
  }
};

// ---- Lines

void appendKey(std::string& to, const AttributeKey& key) {
  if (const NamedNumber* named = findNumber(kAttributeNames, key.number))
    to += named->name;
  else
    appendNumber(to += kNamelessAttribute, key.number);
  // An element of the whole chart adds nothing to the name. Otherwise the object follows, then
  // series and group as far as needed: FontSize, FontSize.Title, Colour.Riser.2.
  const ChartElement& element = key.element;
  if (element == ChartElement{}) return;
  to += '.';
  if (const NamedNumber* named = findNumber(kObjectNames, int(element.object)))
    to += named->name;
  else
    appendNumber(to, int(element.object));
  if (element.series == kNoChartElement && element.group == kNoChartElement) return;
  // The series is written even if it is none when a group follows, because keyIn tells the two by
  // their order.
  appendNumber(to += '.', element.series);
  if (element.group != kNoChartElement) appendNumber(to += '.', element.group);
}

std::optional<int16_t> numberIn(std::string_view text) {
  LineReader reader(text);
  const auto number = reader.number<int16_t>();
  return reader.failed() ? std::nullopt : std::optional(number);
}

// Nothing if a later version has written it.
std::optional<AttributeKey> keyIn(std::string_view word) {
  // Cuts off the next piece up to a dot; `word` is empty after the last one.
  auto part = [&] {
    const size_t end = std::min(word.find('.'), word.size());
    const auto found = word.substr(0, end);
    word.remove_prefix(std::min(end + 1, word.size()));
    return found;
  };
  AttributeKey key{};
  std::string_view name = part();
  if (const NamedNumber* named = findName(kAttributeNames, name)) {
    key.number = named->number;
  } else {
    if (!name.starts_with(kNamelessAttribute)) return {};
    const auto number = numberIn(name.substr(kNamelessAttribute.size()));
    // A listed attribute is accepted only by its name, as appendKey writes it.
    if (!number || findNumber(kAttributeNames, *number)) return {};
    key.number = *number;
  }
  if (word.empty()) return key;
  if (const auto object = part(); const NamedNumber* named = findName(kObjectNames, object)) {
    key.element.object = ChartObject(named->number);
  } else {
    const auto number = numberIn(object);
    if (!number) return {};
    key.element.object = ChartObject(*number);
  }
  // Indices that the word leaves out keep their initial value.
  for (int16_t* index : {&key.element.series, &key.element.group}) {
    if (word.empty()) break;
    const auto number = numberIn(part());
    if (!number) return {};
    *index = *number;
  }
  return key;
}

}  // namespace

std::string writeGraph(const ChartGraph& graph) {
  std::string text = "chart ";
  appendNumber(text, kGraphVersion);
  text += '\n';
  for (int i = 0; i < kTitles; ++i) {
    if (graph.titles[size_t(i)].empty()) continue;
    ((text += "title ") += kTitleNames[i]) += ' ';
    appendQuoted(text, graph.titles[size_t(i)]);
    text += '\n';
  }
  // The map is sorted by key, so equal attributes give equal text in whatever order they were set.
  for (const auto& [key, value] : graph.attributes) {
    appendKey(text, key);
    const NamedNumber* named = findNumber(kAttributeNames, key.number);
    FieldWriter writer{text, value.data()};
    eachField(named ? named->fields : kFields<int16_t>, writer);
    text += '\n';
  }
  return text;
}

bool readGraph(std::string_view text, ChartGraph& graph) {
  std::array<std::string, kTitles> titles;
  std::map<AttributeKey, std::string> attributes;
  bool isFirst = true;
  // `isFirst` lets an empty text enter the loop once, where it fails for want of a first line.
  while (!text.empty() || isFirst) {
    const size_t end = std::min(text.find('\n'), text.size());
    LineReader line(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
    const auto word = line.word();
    if (isFirst) {
      // Later versions are accepted. A missing or broken number reads as 0 and is refused.
      if (word != "chart" || line.number<int>() < kGraphVersion) return false;
      isFirst = false;
    } else if (word == "title") {
      const auto name = line.word();
      const std::string title = line.quoted();
      if (line.failed()) return false;
      for (size_t i = 0; i < titles.size(); ++i)
        if (name == kTitleNames[i]) titles[i] = repairText(title);
    } else if (const auto key = keyIn(word)) {
      const NamedNumber* named = findNumber(kAttributeNames, key->number);
      FieldReader reader{line, {}};
      // Fields beyond those known are left unread, and lines whose key is unknown or empty are
      // skipped altogether.
      eachField(named ? named->fields : kFields<int16_t>, reader);
      if (line.failed()) return false;
      // If a key comes twice, the later line counts.
      attributes[*key] = std::move(reader.bytes);
    }
  }
  // Only now is the graph changed, so a failed read leaves it as it was. Old titles and attributes
  // are replaced, not merged.
  graph.titles = std::move(titles);
  graph.attributes = std::move(attributes);
  return true;
}

}  // namespace vr::chartEngine
