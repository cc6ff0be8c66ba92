/*
 * Reads and writes OLE property sets: a header, a table of sections, and in each section a table
 * of properties followed by their values. In memory a value stays in its stored form, with its
 * count but without type and filling, and the getters and setters of a section convert it. Texts
 * depend on the section's code page, which changes to UTF-8 together with the stored texts when a
 * new text does not fit it. Writing builds the sections first and derives the offsets from their
 * sizes. Reading checks sizes against the stream and charges what it copies to one budget for the
 * whole set.
 */
#include "framework/document/property_set.h"

#include "framework/base/error.h"
#include "framework/base/text.h"
#include "framework/files/file.h"
#include "platform/base/text.h"
#include "platform/ole/byte_reader.h"
#include "platform/storage/storage.h"
#include "platform/system/locale.h"

namespace vr {
namespace {

constexpr uint32_t kWestern = 1252, kUtf16 = 1200, kUtf8 = 65001;
// The set header is 2 + 2 + 4 + 16 + 4 = 28 bytes, up to the number of sections. A section entry
// is a GUID and an offset, 16 + 4; the section header is size and count, the property entry id and
// offset, 4 + 4 each.
constexpr size_t kSetHeader = 28, kSectionEntry = 20, kSectionHeader = 8, kPropertyEntry = 8;
constexpr size_t kLongestName = 255;

// ---- Types

enum class Form { Fixed, Block, Text, WideText };
// A fixed value stands alone. The other forms begin with a 4-byte count, of bytes for Block and
// Text and of 2-byte units for WideText.
constexpr struct ValueType {
  uint32_t type;
  Form form;
  size_t size;  // The bytes of a fixed value, or of one unit that the count counts.
} kValueTypes[] = {
    {VT_EMPTY, Form::Fixed, 0},    {VT_I2, Form::Fixed, 2},        {VT_BOOL, Form::Fixed, 2},
    {VT_I4, Form::Fixed, 4},       {VT_R4, Form::Fixed, 4},        {VT_R8, Form::Fixed, 8},
    {VT_CY, Form::Fixed, 8},       {VT_DATE, Form::Fixed, 8},      {VT_I8, Form::Fixed, 8},
    {VT_FILETIME, Form::Fixed, 8}, {VT_CLSID, Form::Fixed, 16},    {VT_BSTR, Form::Text, 1},
    {VT_LPSTR, Form::Text, 1},     {VT_LPWSTR, Form::WideText, 2}, {VT_BLOB, Form::Block, 1},
    {66, Form::Text, 1},   // the name of a stream,
    {67, Form::Text, 1},   // a storage,
    {68, Form::Text, 1},   // a stream with an object,
    {69, Form::Text, 1},   // a storage with one
    {70, Form::Block, 1},  // an object
    {VT_CF, Form::Block, 1},
};

const ValueType* findType(uint32_t type) {
  auto found = std::ranges::find(kValueTypes, type, &ValueType::type);
  return found == std::end(kValueTypes) ? nullptr : found;
}

// False for an unknown type and for a vector, whose flag is not in the table. Whoever means the
// elements of a vector must mask VT_VECTOR first.
bool hasForm(uint32_t type, Form form) {
  const ValueType* row = findType(type);
  return row && row->form == form;
}

// How many of the bytes the value takes. Nothing when they end before, or the type is unknown.
std::optional<size_t> valueSize(uint32_t type, std::string_view bytes) {
  const ValueType* row = findType(type & ~VT_VECTOR);
  if (!row) return {};
  ByteReader in(bytes);
  // A vector starts with its number of elements, a single value does not. Three VT_I4 in a vector
  // take 4 + 3 * 4 = 16 bytes; one VT_LPSTR "abc" with its 0 takes 4 + 4 = 8.
  uint32_t count = type & VT_VECTOR ? in.number<uint32_t>() : 1;
  if (row->form == Form::Fixed)
    in.take(count * row->size);
  else
    for (; count && in.ok(); --count) in.take(in.number<uint32_t>() * row->size);
  return in.ok() ? std::optional(bytes.size() - in.left()) : std::nullopt;
}

std::string counted(std::string_view bytes) {
  std::string value;
  appendCounted(value, bytes);
  return value;
}

// The unsigned negation wraps, which leaves the distance to the next multiple of 4: 5 gives 3, and
// 8 gives 0.
size_t fillingOf(size_t size) {
  return -size % 4;
}

// ---- Texts, with their final 0

std::string encode(std::string_view text, uint32_t codePage) {
  if (codePage != kUtf16) return toCodePage(text, codePage) + '\0';
  std::string bytes;
  for (char16_t unit : toUtf16(text) + u'\0') appendNumber(bytes, unit);
  return bytes;
}

std::string decode(std::string_view bytes, uint32_t codePage) {
  if (codePage != kUtf16) return fromCodePage(withoutEnd(bytes), codePage);
  std::u16string wide;
  // Stops at the first zero unit, so whatever follows the final 0 is ignored.
  for (ByteReader in(bytes); auto unit = in.number<char16_t>();) wide += unit;
  return fromUtf16(wide);
}

// One text or a vector of them in UTF-8. Nothing for a vector that is not laid out as ours are.
std::optional<std::string> recoded(const QMProperty& property, uint32_t codePage) {
  ByteReader in(property.value);
  std::string value;
  uint32_t count = 1;
  // Passes the number of elements on unchanged and loops over it; a single text has no such
  // number.
  if (property.type & VT_VECTOR) appendNumber(value, count = in.number<uint32_t>());
  for (; count && in.ok(); --count) appendCounted(value, encode(decode(in.counted(), codePage), kUtf8));
  // Up to 3 bytes of filling may follow.
  return in.ok() && in.left() < 4 ? std::optional(value) : std::nullopt;
}

// ---- Writing

// Names in UTF-16 count characters, and each is filled up. A character takes at most 4 bytes of `name`, so
// the beginning that is encoded holds enough of them.
void writeName(std::string& to, uint32_t id, std::string_view name, uint32_t codePage) {
  const bool wide = codePage == kUtf16;
  std::string bytes = encode(cutText(name, 4 * kLongestName), codePage);
  // Shortens the name until it takes at most 256 bytes with its 0. It encodes again each time,
  // since the encoded length may differ from that of `name`.
  while (!wide && bytes.size() > kLongestName + 1) {
    name = cutText(name, std::min(name.size() - 1, 4 * kLongestName));
    bytes = encode(name, codePage);
  }
  // A name of 255 bytes has 256 with its 0 and loses the 0 here; one of 254 keeps it.
  if (!wide && bytes.size() > kLongestName) bytes.pop_back();  // the longest have no 0
  appendNumber(to, id);
  // The count includes the final 0 but not the filling. In UTF-16 "ab" is 6 bytes, counted as 3
  // and filled up to 8.
  appendNumber(to, uint32_t(wide ? bytes.size() / 2 : bytes.size()));
  to += bytes;
  if (wide) to.append(fillingOf(bytes.size()), '\0');
}

void writeNames(std::string& to, const QMPropertySection& section) {
  const uint32_t codePage = section.GetCodePage();
  // One more than the named properties: the section's own name comes first, under id 0, where
  // readNames looks for it.
  appendNumber(to, uint32_t(section.names.size() + 1));
  writeName(to, 0, section.name, codePage);
  for (auto& [name, id] : section.names) writeName(to, id, name, codePage);
}

std::string sectionBytes(const QMPropertySection& section) {
  // Offsets count from the beginning of the section. With 2 properties the first record lies at 8
  // + 2 * 8 = 24.
  const size_t start = kSectionHeader + kPropertyEntry * section.properties.size();
  std::string table, records;
  for (const QMProperty& property : section.properties) {
    appendNumber(table, property.id);
    appendNumber(table, uint32_t(start + records.size()));
    // The names have no type in front. Their property is just a placeholder that gives them an
    // entry in the table.
    if (property.id == QMPropertySection::kNames) {
      writeNames(records, section);
      continue;
    }
    appendNumber(records, property.type);
    records += property.value;
    records.append(fillingOf(property.value.size()), '\0');
  }
  std::string header;
  appendNumber(header, uint32_t(start + records.size()));
  appendNumber(header, uint32_t(section.properties.size()));
  return header + table + records;
}

// ---- Reading

// Many entries may point at the same bytes. Together they get no more than the stream has.
class Budget {
 public:
  explicit Budget(size_t bytes) : left_(bytes) {}
  // A refusal takes nothing off, so a smaller piece may still fit later.
  bool spend(size_t bytes) {
    if (bytes > left_) return false;
    left_ -= bytes;
    return true;
  }

 private:
  size_t left_;
};

// An offset past the end gives an empty view, where substr alone would throw.
std::string_view from(std::string_view bytes, size_t offset) {
  return bytes.substr(std::min(offset, bytes.size()));
}

void readNames(QMPropertySection& section, std::string_view bytes, Budget& budget) {
  const uint32_t codePage = section.GetCodePage();
  const size_t unit = codePage == kUtf16 ? 2 : 1;
  ByteReader in(bytes);
  for (uint32_t i = 0, count = in.number<uint32_t>(); i < count; ++i) {
    auto id = in.number<uint32_t>();
    std::string_view stored = in.take(in.number<uint32_t>() * unit);
    // A cut entry or a spent budget ends the reading but keeps the names found so far. It also
    // stops a count that is larger than the data.
    if (!in.ok() || !budget.spend(sizeof id + sizeof count + stored.size())) return;
    // Mirrors writeName: names in UTF-16 are filled up, the others follow one another directly.
    if (unit == 2) in.take(fillingOf(stored.size()));
    std::string name = decode(stored, codePage);
    if (i == 0 && id == 0)
      section.name = name;
    else
      section.names.try_emplace(toLower(name), id);
  }
}

// `room` reaches to the next property. It is all that tells the size of an unknown type, and of a vector of
// counted values, which some programs fill up one by one.
std::optional<std::string_view> readValue(uint32_t type, std::string_view bytes, size_t room) {
  // Measurable are known single types and vectors of fixed values. For the rest `room` is taken as
  // the size, and if that exceeds the bytes at hand there is no value.
  bool measurable = type & VT_VECTOR ? hasForm(type & ~VT_VECTOR, Form::Fixed) : findType(type) != nullptr;
  std::optional<size_t> size = measurable ? valueSize(type, bytes) : room;
  if (!size || *size > bytes.size()) return {};
  return bytes.substr(0, *size);
}

bool readSection(QMPropertySection& section, std::string_view bytes, Budget& budget) {
  ByteReader in(bytes);
  const auto size = in.number<uint32_t>(), count = in.number<uint32_t>();
  ByteReader table(in.take(count * kPropertyEntry));
  // Must come before the vector is made: a count whose table does not fit into the stream would
  // otherwise decide how much memory is taken.
  if (!in.ok() || !budget.spend(table.left())) return false;

  std::vector<std::pair<uint32_t, uint32_t>> entries(count);
  // The section's end and the offsets of its properties. Entries need not stand in the order of
  // their values, hence the sorting.
  std::vector<uint32_t> borders{size};
  for (auto& [id, offset] : entries) {
    id = table.number<uint32_t>();
    offset = table.number<uint32_t>();
    borders.push_back(offset);
  }
  std::ranges::sort(borders);

  std::string_view names;
  for (auto [id, offset] : entries) {
    if (id == QMPropertySection::kNames) {
      names = from(bytes, offset);
      continue;
    }
    ByteReader record(from(bytes, offset));
    auto type = record.number<uint32_t>();
    // Finds the first border behind the type. With borders 24, 40 and 60, a property at 24 ends at
    // 40 and has 40 - 24 - 4 = 12 bytes of room. The sum is made in 64 bits so that a large offset
    // cannot wrap.
    auto next = std::ranges::lower_bound(borders, uint64_t(offset) + sizeof type);
    size_t room = next == borders.end() ? SIZE_MAX : *next - offset - sizeof type;
    auto value = record.ok() ? readValue(type, record.rest(), room) : std::nullopt;
    // A value that cannot be read or paid for is left out, and the section still counts as read.
    if (value && budget.spend(value->size())) section.properties.push_back({id, type, std::string(*value)});
  }
  readNames(section, names, budget);  // last: they need the code page
  return true;
}

}  // namespace

// ---- Sections

bool QMPropertySection::Set(uint32_t id, uint32_t type, std::string storedValue) {
  // The value must fill its type exactly, without filling at its end; an unknown type is refused
  // too.
  if (valueSize(type, storedValue) != storedValue.size()) return false;
  auto found = std::ranges::find(properties, id, &QMProperty::id);
  (found == properties.end() ? properties.emplace_back() : *found) = {id, type, std::move(storedValue)};
  return true;
}

bool QMPropertySection::SetNumber(uint32_t id, uint32_t type, uint64_t number) {
  std::string value;
  appendNumber(value, number);
  // Keeps the low bytes, which come first: 65001 as VT_I2 becomes E9 FD. hasForm is asked first,
  // so findType is not null here.
  return hasForm(type, Form::Fixed) && Set(id, type, value.substr(0, findType(type)->size));
}

bool QMPropertySection::SetBlock(uint32_t id, uint32_t type, std::string_view bytes) {
  return hasForm(type, Form::Block) && Set(id, type, counted(bytes));
}

void QMPropertySection::SetText(uint32_t id, std::string_view text) {
  const std::string whole = repairText(withoutEnd(text));
  // Before encoding, as it may change the code page that the next line asks for.
  makeRoomFor(whole);
  Set(id, VT_LPSTR, counted(encode(whole, GetCodePage())));
}

void QMPropertySection::makeRoomFor(std::string_view text) {
  const uint32_t codePage = GetCodePage();
  // A text that survives the way there and back fits the page. Cyrillic in page 1252 does not, so
  // the section moves to UTF-8.
  if (decode(encode(text, codePage), codePage) == text) return;
  for (QMProperty& property : properties)
    if (hasForm(property.type & ~VT_VECTOR, Form::Text))
      if (auto value = recoded(property, codePage)) property.value = std::move(*value);
  // The number must change along with the texts, or they would be decoded by the wrong page.
  // VT_LPWSTR values and the names, which are encoded when written, need no change.
  SetNumber(kCodePage, VT_I2, kUtf8);
}

// Null also for a property without bytes, such as the VT_EMPTY placeholder of the names. The
// pointer leads into the section's list, so a later Set or Remove may invalidate it.
const QMProperty* QMPropertySection::Get(uint32_t id) const {
  auto found = std::ranges::find(properties, id, &QMProperty::id);
  return found == properties.end() || found->value.empty() ? nullptr : &*found;
}

std::string QMPropertySection::GetText(uint32_t id) const {
  const QMProperty* property = Get(id);
  const bool wide = property && hasForm(property->type, Form::WideText);
  if (!wide && !(property && hasForm(property->type, Form::Text))) return {};
  return decode(from(property->value, sizeof(uint32_t)), wide ? kUtf16 : GetCodePage());
}

std::optional<uint64_t> QMPropertySection::GetNumber(uint32_t id) const {
  const QMProperty* property = Get(id);
  uint64_t number = 0;
  // Refuses what is longer than 8 bytes, such as a VT_CLSID. Shorter values are filled with zeros
  // and not by sign: a VT_I2 of -1 gives 65535.
  if (!property || !hasForm(property->type, Form::Fixed) || property->value.size() > sizeof number) return {};
  std::memcpy(&number, property->value.data(), property->value.size());
  return number;
}

std::optional<std::string> QMPropertySection::GetBlock(uint32_t id) const {
  const QMProperty* property = Get(id);
  if (!property || !hasForm(property->type, Form::Block)) return {};
  return std::string(ByteReader(property->value).counted());
}

uint32_t QMPropertySection::GetCodePage() const {
  // It is stored as a number with a sign, in which UTF-8, 65001, is negative.
  return uint16_t(GetNumber(kCodePage).value_or(kWestern));
}

void QMPropertySection::Remove(uint32_t id) {
  auto found = std::ranges::find(properties, id, &QMProperty::id);
  if (found != properties.end()) properties.erase(found);
}

// Names are kept in lower case, so those that differ just in case are the same. A name in use
// keeps its former id, and the answer is false.
bool QMPropertySection::SetName(uint32_t id, std::string_view newName) {
  auto [entry, isNew] = names.try_emplace(toLower(newName), id);
  if (isNew) makeRoomFor(entry->first);
  return isNew;
}

// ---- Sets

QMPropertySection* QMPropertySet::FindSection(const GUID& formatId) {
  auto found = std::ranges::find(sections, formatId, &QMPropertySection::formatId);
  return found == sections.end() ? nullptr : found->get();
}

// Makes the section if there is none. Sections are held by pointer, so the reference stays valid
// when others are added.
QMPropertySection& QMPropertySet::GetSection(const GUID& formatId) {
  QMPropertySection* found = FindSection(formatId);
  return found ? *found : *sections.emplace_back(std::make_unique<QMPropertySection>(formatId));
}

bool QMPropertySet::WriteToStream(IStream& stream) {
  std::string head, body;
  appendNumber(head, byteOrder);
  appendNumber(head, formatVersion);
  appendNumber(head, osVersion);
  appendNumber(head, classId);
  appendNumber(head, uint32_t(sections.size()));
  for (auto& section : sections) {
    // Makes sure that there is one entry for the names, for sectionBytes to fill. It stays in the
    // section afterwards, and the next writing replaces it.
    section->Set(QMPropertySection::kNames, VT_EMPTY, {});
    appendNumber(head, section->formatId);
    // Counts from the beginning of the stream, behind the whole table: with 2 sections the first
    // lies at 28 + 2 * 20 = 68, the second at 68 plus the size of the first.
    appendNumber(head, uint32_t(kSetHeader + kSectionEntry * sections.size() + body.size()));
    body += sectionBytes(*section);
  }
  head += body;
  return !QMOleStreamFile(ComPtr<IStream>(&stream)).Write(head.data(), head.size());
}

bool QMPropertySet::ReadFromStream(IStream& stream) {
  RemoveAll();
  std::string bytes;
  char chunk[4096];
  // `got` starts at 1 just to enter the loop. The chunk is appended before the test, and a read of
  // 0 bytes ends it.
  for (uint32_t got = 1; got; bytes.append(chunk, got))
    if (failed(stream.Read(chunk, sizeof chunk, &got))) return false;
  if (read(bytes)) return true;
  // Drops the sections that were read before the failure, so a failed reading leaves none behind.
  RemoveAll();
  return false;
}

bool QMPropertySet::read(std::string_view bytes) {
  if (bytes.size() < kSetHeader) return false;
  ByteReader in(bytes);
  byteOrder = in.number<uint16_t>();
  formatVersion = in.number<uint16_t>();
  osVersion = in.number<uint32_t>();
  classId = in.number<GUID>();
  // Shared by the sections, since several of them may point at the same offset.
  Budget budget(bytes.size());
  for (auto count = in.number<uint32_t>(); count; --count) {
    auto& section = *sections.emplace_back(std::make_unique<QMPropertySection>(in.number<GUID>()));
    auto offset = in.number<uint32_t>();
    if (!in.ok() || !readSection(section, from(bytes, offset), budget)) return false;
  }
  return true;
}

}  // namespace vr
