/*
 * Sorts saved records by a list of sort fields, with the sequence number as the last tie-breaker.
 * SetFields must run first: it settles text comparison and null handling. Sort then gives each
 * record a 64-bit key from the first field and falls back on Compare only where keys are equal. A
 * key may therefore be vague, but must not contradict Compare. The sort fields themselves are
 * saved and read through one shared table of steps.
 */
#include "report/saved/record_order.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "framework/base/text.h"
#include "report/definition/formatted_report.h"
#include "report/fields/field_definition.h"
#include "report/saved/stream_descriptor.h"
#include "report/sources/data_source_base.h"
#include "report/sources/source_records.h"

namespace vr {
namespace {

// Flipping this bit turns signed order into unsigned order: -1 becomes 0x7FFF...FFFF and 0 becomes
// 0x8000...0000, so -1 stays below 0.
constexpr uint64_t kSignBit = uint64_t(1) << 63;

template <class T>
uint64_t integerKey(const void* value) {
  return uint64_t(int64_t(valueAs<T>(value))) ^ kSignBit;
}

// The bits of positive doubles rise with the numbers, those of negative ones fall. -0.0 counts as 0.
uint64_t numberKey(double number) {
  const auto bits = std::bit_cast<uint64_t>(number == 0 ? 0.0 : number);
  // Inverting a negative number clears its top bit and reverses its order. -2.0 (0xC000...) gives
  // 0x3FFF..., -1.0 (0xBFF0...) gives 0x400F..., and 1.0 (0x3FF0...) gives 0xBFF0..., which rise
  // as the numbers do.
  return bits & kSignBit ? ~bits : bits | kSignBit;
}

// A number that sorts as the value does; 0, which says nothing, for periods and unknown comparisons.
uint64_t ascendingKey(const SortField& by, const void* value) {
  // With another condition, different values may fall into one group. Exact keys would then
  // separate records that Compare holds equal, and the later fields would not be asked.
  const bool exact = by.condition == 0;
  switch (by.place.type) {
    case FieldType::Int8s: return integerKey<int8_t>(value);
    case FieldType::Int8u: return integerKey<uint8_t>(value);
    case FieldType::Int16s: return integerKey<int16_t>(value);
    case FieldType::Int16u: return integerKey<uint16_t>(value);
    case FieldType::Int32s: return integerKey<int32_t>(value);
    case FieldType::Int32u: return integerKey<uint32_t>(value);
    case FieldType::Number:
    case FieldType::Currency: return numberKey(valueAs<double>(value));
    case FieldType::Boolean: return exact ? integerKey<int16_t>(value) : 0;
    case FieldType::Date:
    case FieldType::Time: return exact ? integerKey<int32_t>(value) : 0;
    case FieldType::DateTime:
      // The key takes in just the leading int32_t. Values that differ only after it get equal
      // keys, and Compare decides.
      return exact || by.condition >= kDateTimeBySecond ? integerKey<int32_t>(value) : 0;
    case FieldType::String:
      return by.text == QMStrCmp || by.text == QMStrCmpI ? QMStrSortPrefix(valueText(value)) : 0;
    default: return 0;
  }
}

// The size test comes before the read, so that no shorter value is read as eight bytes. A null is
// not among the others.
bool isAmongOthers(const SortField& by, const void* value) {
  constexpr double kOthers = 2;  // OthersMode::OwnGroups in report/objects/group_options.h
  return value && FixedSizeOf(by.place.type) == sizeof(double) &&
         std::trunc(valueAs<double>(value) / kNumberScale) == kOthers;
}

ErrorCode transferPlace(FieldSink& sink, SortField& by) {
  auto kind = by.field ? by.field->GetStorageKind() : FieldKind::Database;
  // One function serves both directions. When storing, the kind is made to agree with where the
  // value lies: a formula field whose value lies in the database record is written as Database.
  // When loading, the kind read from the stream replaces this one and sets inFormulaRecord.
  if (by.place.inFormulaRecord != (kind == FieldKind::Formula))
    kind = by.place.inFormulaRecord ? FieldKind::Formula : FieldKind::Database;
  if (auto e = TransferValue(sink, by.place.type, As::Compact)) return e;
  if (auto e = TransferValue(sink, kind, As::Compact)) return e;
  by.place.inFormulaRecord = kind == FieldKind::Formula;
  for (uint16_t* word : {&by.place.length, &by.place.offset, &by.place.presenceBit})
    if (auto e = TransferValue(sink, *word, As::Word)) return e;
  return 0;
}

ErrorCode transferField(FieldSink& sink, SortField& by) {
  return sink.IsStoring() ? by.field.Save(*sink.Records()) : by.field.Load(*sink.Records());
}

// The steps run in the order of the record's parts, so moving one changes the saved format.
constexpr Step<SortField> kSortFieldSteps[] = {
    call<transferPlace>(),
    field<&SortField::descending>(As::Compact),
    field<&SortField::condition>(As::Compact),
    call<transferField>(),
    field<&SortField::namesGroup>(As::Short, {.group = 1}),
};
constexpr RecordForm<SortField> kSortFieldForm{38, 0x701, 1, kSortFieldSteps};

}  // namespace

// ---- One field

SortField::SortField(const FieldPlace& at, bool descending, uint16_t condition, RDFieldDefinition* of)
    : place(at), descending(descending), condition(condition) {
  field.Set(of);
}

// The copy constructor relies on this too, so a new member has to be copied here.
SortField& SortField::operator=(const SortField& other) {
  place = other.place;
  descending = other.descending;
  condition = other.condition;
  namesGroup = other.namesGroup;
  field.Set(other.field.get());
  text = other.text;
  return *this;
}

// The text comparison is left out: fields that differ only in it count as equal, and addSortField
// may drop the second.
bool SortField::operator==(const SortField& other) const {
  return place == other.place && descending == other.descending && condition == other.condition &&
         namesGroup == other.namesGroup && field.get() == other.field.get();
}

uint64_t SortField::key(const void* value) const {
  // A null gets the lowest key, or the highest when descending. Where the key says nothing, all
  // records get the same one in either direction.
  const uint64_t ascending = value ? ascendingKey(*this, value) : 0;
  return descending ? ~ascending : ascending;
}

ErrorCode SortField::SaveTSLV(QMTSLVStream& stream) const {
  // The usual form has one byte for the record's length.
  constexpr size_t kLongestNameInShortRecord = 220;
  RecordForm<SortField> form = kSortFieldForm;
  // A one-byte length reaches 255, so a name of 220 bytes leaves 35 for the other parts. Longer
  // names switch this one record to a four-byte length.
  if (field && field->GetFormulaName().size() > kLongestNameInShortRecord) form.lengthSize = 4;
  return writeRecord(stream, const_cast<SortField&>(*this), form);
}

ErrorCode SortField::ReadTSLV(QMTSLVStream& stream) {
  return readRecord(stream, *this, kSortFieldForm, kEndOfSavedRecords);
}

// A field right behind a named group orders only part of the records, so it cannot replace a full
// one. Adding A to {G, A}, where G names a group, gives {G, A, A}. A field added directly behind G
// is its partner and goes in unconditionally.
void addSortField(SortFieldList& list, const SortField& field) {
  auto countsAlways = [&](size_t i) {
    return i == 0 || !list[i - 1].namesGroup;
  };
  if (countsAlways(list.size()))
    for (size_t i = 0; i < list.size(); ++i)
      if (list[i] == field && countsAlways(i)) return;
  list.push_back(field);
}

// ---- Records

void RecordOrder::SetFields(SortFieldList fields) {
  fields_ = std::move(fields);
  // Filled in before any key is made, because a key for text depends on knowing the comparison
  // function.
  for (SortField& by : fields_)
    if (!by.text) by.text = source_.GetFormattedReport().GetDefinition().GetStringCompare();
  nullsAsDefaults_ = source_.ConvertsNullToDefault();
}

// Places and bytes may come from a file: what does not lie within the record counts as null.
const void* RecordOrder::valueOf(const SortField& by, const RecordPair& pair) const {
  const FieldPlace& place = by.place;
  const auto record = place.inFormulaRecord ? pair.formulas : pair.record;
  if (place.fits(record.size()) && place.isPresent(record.data())) {
    const auto rest = record.subspan(place.offset);
    // The search for the closing 0 runs to the end of the record, not of the field. Without one,
    // reading the text would leave the buffer.
    if (!IsStringOrMemoType(place.type) || std::memchr(rest.data(), 0, rest.size())) return rest.data();
  }
  return nullsAsDefaults_ ? defaultValueOf(place.type) : nullptr;
}

uint64_t RecordOrder::GetKey(const RecordPair& pair) const {
  return fields_.empty() ? 0 : source_.sortKey(fields_[0], valueOf(fields_[0], pair));
}

ErrorCode RecordOrder::Compare(const RecordPair& a, const RecordPair& b, int& order) const {
  for (size_t i = 0; i < fields_.size(); ++i) {
    const SortField& by = fields_[i];
    const void* value = valueOf(by, a);
    if (auto e = source_.compare(by, value, valueOf(by, b), order); e || order) return e;
    // Both records hold the same group number here, so the value of `a` speaks for both. In a
    // named group the next field is skipped; among the others it is compared.
    if (by.namesGroup && !isAmongOthers(by, value)) ++i;
  }
  // Both numbers come from the same kind of record, even if only one side lacks its database
  // record.
  const bool byRecords = !a.record.empty() && !b.record.empty();
  const uint32_t first = sequenceNumberOf(byRecords ? a.record : a.formulas);
  const uint32_t second = sequenceNumberOf(byRecords ? b.record : b.formulas);
  order = (first > second) - (first < second);
  return 0;
}

ErrorCode RecordOrder::Sort(const RecordPair& all, size_t count, SlotOrder& slots) const {
  slots.clear();
  if (count < 2) return 0;
  // All records must have equal widths. An empty half gives width 0, and so empty spans.
  const size_t recordWidth = all.record.size() / count, formulaWidth = all.formulas.size() / count;
  auto pairAt = [&](size_t slot) {
    return RecordPair{all.record.subspan(slot * recordWidth, recordWidth),
                      all.formulas.subspan(slot * formulaWidth, formulaWidth)};
  };
  struct Keyed {
    uint64_t key;
    uint16_t slot;
  };
  std::vector<Keyed> keyed(count);
  // Slots have 16 bits, so `count` may be at most 65536.
  for (size_t slot = 0; slot < count; ++slot) keyed[slot] = {GetKey(pairAt(slot)), uint16_t(slot)};

  ErrorCode failure;
  auto before = [&](const Keyed& a, const Keyed& b) {
    if (a.key != b.key) return a.key < b.key;
    int order = 0;
    // The comparator cannot return an error, so the first one is kept. From then on equal keys
    // count as equal records, and the sort runs out without further comparisons.
    if (!failure) failure = Compare(pairAt(a.slot), pairAt(b.slot), order);
    return !failure && order < 0;
  };
  if (std::is_sorted(keyed.begin(), keyed.end(), before)) return failure;
  // Conditions on booleans make no strict order, under which std::sort may leave its range.
  std::stable_sort(keyed.begin(), keyed.end(), before);
  if (failure) return failure;
  slots.reserve(count);
  // Keys 5, 3, 4 in slots 0, 1, 2 give the order {1, 2, 0}.
  for (const Keyed& record : keyed) slots.push_back(record.slot);
  return 0;
}

}  // namespace vr
