/*
 * Answers an export library's questions about the objects and sections of the current record:
 * values, their texts, formats, pictures and lines. A request looks up the library's record
 * pointer in shown_, reads through the reader, and usually lends a record kept in a member, which
 * the next request of the same kind overwrites. Values that were lent can come back to be
 * formatted, and are then known by their address. Within a push, formats with formulas are
 * evaluated once for a record and kept, except for the cells of grids, since their formulas may
 * count.
 */
#include "output/export/job/record_values.h"

#include "framework/base/date.h"
#include "framework/base/decimal.h"
#include "framework/picture/block_picture.h"
#include "output/content/page_picture.h"
#include "output/export/grids/grid_place.h"
#include "output/export/job/pushed_sections.h"
#include "output/formatting/objects/formatted_picture.h"
#include "output/formatting/section_pass.h"
#include "output/formatting/subreport/formatted_subreport.h"
#include "platform/draw/turned_jpeg.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_data_value.h"
#include "report/fields/field_definition.h"
#include "report/fields/special_fields.h"
#include "report/formats/border.h"
#include "report/formats/section_options.h"
#include "report/formats/value_formatting.h"
#include "report/objects/blob_object.h"
#include "report/objects/field_object.h"
#include "report/objects/group_options.h"
#include "report/objects/object_format.h"
#include "report/objects/subreport_object.h"
#include "report/sources/data_source_base.h"
#include "report/text/value_source.h"

namespace vr {
namespace {

constexpr uint32_t kUnknownPages = DSRecordReader::kUnknownPageCount;
constexpr std::string_view kPostScript = "\xC5\xD0\xD3\xC6";  // an EPS file with a preview

// ---- Values on both sides

template <class T>
ValueBytes wholeNumber(double value) {
  // Clamps before the cast, since converting a double beyond the range of T is undefined: 300 as
  // an int8_t gives 127, and -5 as a uint8_t gives 0. A fraction is cut towards zero, so 12.9
  // gives 12.
  return ValueBytes::Of(
      T(std::clamp<double>(value, std::numeric_limits<T>::min(), std::numeric_limits<T>::max())));
}

// The name of a group of days, or of longer periods, has no time (FLValue::GroupValueForCondition).
bool namesDays(const RDFieldDefinition& field) {
  if (field.GetStorageKind() != FieldKind::GroupName || field.GetValueType() != FieldType::DateTime)
    return false;
  // The cast holds only because the storage kind was tested first. A field whose group is not
  // found counts as one that has a time.
  const RDGroupOptions* group = static_cast<const RDGroupNameFieldDefinition&>(field).FindGroup();
  return group && group->GetCondition() < kDateTimeBySecond;
}

// A value that a library has made, changed or copied.
ValueBytes bytesOfValue(const ExportValue& value, FieldType type) {
  // Empty bytes stand for null, as they do below for a text without a pointer. formatValue tests
  // data() before it reads them.
  if (value.isNull) return {};
  switch (type) {
    case FieldType::Int8s: return wholeNumber<int8_t>(value.number);
    case FieldType::Int8u: return wholeNumber<uint8_t>(value.number);
    case FieldType::Int16s: return wholeNumber<int16_t>(value.number);
    case FieldType::Int16u: return wholeNumber<uint16_t>(value.number);
    case FieldType::Int32s: return wholeNumber<int32_t>(value.number);
    case FieldType::Int32u: return wholeNumber<uint32_t>(value.number);
    case FieldType::Number:
    // The counterpart of describeValue, which divides by kNumberScale: a library sees plain
    // amounts, while the bytes hold scaled ones.
    case FieldType::Currency: return ValueBytes::Of(toHundredths(value.number));
    case FieldType::Boolean: return ValueBytes::Of(int16_t(value.number != 0));
    case FieldType::Date: return ValueBytes::Of(QMDateToDayNumber(value.year, value.month, value.day));
    case FieldType::Time: return ValueBytes::Of(value.seconds);
    case FieldType::DateTime: {
      // A month of 0 means that there is no date. This is the other side of describeValue, which
      // leaves year, month and day alone for a date-time that is only a time.
      const int32_t day = value.month ? QMDateToDayNumber(value.year, value.month, value.day) : kNoDate;
      return ValueBytes::Of(DateTime{day, value.seconds});
    }
    default: return IsStringOrMemoType(type) && value.text ? ValueBytes::OfText(value.text) : ValueBytes();
  }
}

// Memos and pictures know their length.
uint32_t lengthOf(const DSDataValue* value) {
  // The cast gives null both for a null value and for one of another kind, so both have the length
  // 0.
  auto* spilled = dynamic_cast<const DSSpilledDataValue*>(value);
  return spilled ? spilled->GetLength() : 0;
}

ErrorCode bytesOf(const DSDataValue* value, const void*& bytes) {
  // A missing value is no failure: the bytes stay null, and describeValue and formatField take
  // that as a null value.
  bytes = nullptr;
  return value ? value->GetValuePtr(bytes) : ErrorCode();
}

// A memo may have given up its bytes since it was read.
ErrorCode bytesOf(const RecordValue& value, const void*& bytes) {
  // Bytes that were read straight from the record come without a holder and are used as they
  // stand. With a holder, the pointer is asked for again.
  bytes = value.bytes;
  return value.holder ? value.holder->GetValuePtr(bytes) : ErrorCode();
}

// The texts in the record are pointers into `format`, which must therefore live as long as the
// record does. LentFormat holds both for this reason. Types other than currency get the symbols of
// the number format, even texts and dates.
void describeFormat(const RDFieldFormatInstance& format, FieldType type, ExportValueFormat& record) {
  const RDNumericFieldFormatInstance& number =
      type == FieldType::Currency ? *format.currency : *format.number;
  record.currencySymbol = number.currencySymbol.c_str();
  record.thousandSymbol = number.thousandSymbol.c_str();
  record.currencyPosition = number.currencyPositionType;
  record.decimalSymbol = number.decimalSymbol.c_str();
  record.zeroValue = number.zeroValueString.c_str();
  record.firstSeparator = format.date->firstSeparator.c_str();
  record.secondSeparator = format.date->secondSeparator.c_str();
  record.amText = format.time->amString.c_str();
  record.pmText = format.time->pmString.c_str();
  record.empty1 = record.empty2 = "";
  record.kind = IsNumericType(type)                                      ? 1
                : type == FieldType::Date || type == FieldType::DateTime ? 2
                : type == FieldType::Time                                ? 3
                                                                         : 0;
}

}  // namespace

// Turns the engine's bytes into the form that a library reads. Texts and binary values are not
// copied: the record points at `bytes`, which must outlive it. `length` counts for binary values
// alone, as a text is measured here. Fields that don't belong to the type stay as they were, so
// callers pass a fresh record.
void describeValue(FieldType type, const void* bytes, uint32_t length, ExportValue& value) {
  value.isNull = !bytes;
  if (!bytes) return;
  if (IsNumericType(type) || type == FieldType::Boolean) {
    // A boolean is read as 16 bits and handed on as 1 or 0, without the scale of the numbers.
    value.number = type == FieldType::Boolean ? valueAs<int16_t>(bytes) != 0
                                              : DSDataValue::ToDouble(type, bytes) / kNumberScale;
  } else if (IsStringOrMemoType(type)) {
    value.text = static_cast<const char*>(bytes);
    value.length = uint32_t(valueText(bytes).size());
  } else if (IsBinaryType(type)) {
    value.bytes = bytes;
    value.length = length;
  } else {
    // The three types are brought into one form first. The day 0 given to a time is not read as a
    // date, because hasDate is false for that type.
    const DateTime moment = type == FieldType::DateTime ? valueAs<DateTime>(bytes)
                            : type == FieldType::Date   ? DateTime{valueAs<int32_t>(bytes), kNoTime}
                                                        : DateTime{0, valueAs<int32_t>(bytes)};
    // A date-time can be a time alone. It has no year, month and day then.
    const bool hasDate = type != FieldType::Time && moment.day != kNoDate;
    value.isNull = !hasDate && moment.seconds == kNoTime;
    if (hasDate) {
      const CalendarDate date = QMDayNumberToDate(moment.day);
      value.year = date.year;
      value.month = date.month;
      value.day = date.day;
    }
    value.seconds = std::max(moment.seconds, 0);
  }
}

// `sections` may be null. Then there are no pushes, and a format with formulas is evaluated at
// each request.
ExportRecordValues::ExportRecordValues(const ExportLayout& layout, DSRecordReader& reader,
                                       QMDrawContext& measuring, const PushedSections* sections)
    : layout_(layout), reader_(reader), measuring_(measuring), sections_(sections) {}

// Finds what is known about a library's record, working it out at the first request and keeping it
// in shown_. An entry is kept even if no object was found, so that record goes on getting null
// until SetGridObjects drops the entry.
const ExportRecordValues::Shown* ExportRecordValues::find(const void* record) {
  const auto [at, isNew] = shown_.try_emplace(record);
  Shown& shown = at->second;
  if (isNew) {
    shown.source = layout_.Find(record);
    // The objects of a grid are asked only for a record that the layout itself doesn't know.
    if (!shown.source.object && gridObjects_) shown.source = gridObjects_->Find(record);
    shown.field = shown.source.GetField();
    shown.type = shown.field ? shown.field->GetValueType() : FieldType::String;
    shown.exportType = ExportTypeOf(shown.type);
    if (shown.field) shown.inRecord = {shown.field, reader_.GetDataSource()};
    shown.isPageCount = shown.field && shown.field->IsTotalPageCount();
    // A format without formulas is the same for all records, so it can be kept here;
    // resolveFieldFormat uses it as a short cut.
    if (const RDFieldFormat* format = shown.source.GetFieldFormat(); format && !format->HasFormulas())
      shown.plainFormat = format->values();
    shown.hasValue = shown.field || (shown.source.object && shown.source.object->IsTextObject());
  }
  return shown.source.object ? &shown : nullptr;
}

// Gives null also for an object that is there but has no value, such as a picture that shows no
// field. A result without a field is therefore a text object, and callers rely on that when they
// cast.
const ExportRecordValues::Shown* ExportRecordValues::findWithValue(const void* record) {
  const Shown* shown = find(record);
  return shown && shown->hasValue ? shown : nullptr;
}

// ---- Values

ErrorCode ExportRecordValues::readField(const Shown& shown, RecordValue& value) {
  // With a current record in which the field has its place, the bytes come straight from there.
  // Otherwise ReadShownValue works the value out, and only on this way can a range be written as
  // text.
  DSRecordStore* record = reader_.GetRecord();
  if (record && shown.inRecord.HasPlace()) return shown.inRecord.Read(*record, value);
  if (auto e = ReadShownValue(reader_, *shown.field, value.holder)) return e;
  return shown.field->AllowsRangeValues() ? writeRanges(shown, value.holder) : 0;
}

// As on the page. One end of a range would say something else.
ErrorCode ExportRecordValues::writeRanges(const Shown& shown, Ref<DSDataValue>& value) {
  const auto* ranges = dynamic_cast<const RangesValue*>(value.get());
  if (!ranges) return 0;
  std::shared_ptr<const RDFieldFormatInstance> format;
  std::string text;
  // resolveFieldFormat answers just yes or no, so the code of the failure is taken from the
  // current error.
  if (!resolveFieldFormat(shown, format)) return QMGetCurrentError().code();
  if (auto e = ranges->Write(*format, text)) return e;
  value = makeRef<TextOfValue>(text, value);
  return 0;
}

ErrorCode ExportRecordValues::readValue(const Shown& shown, LentValue& lent) {
  // Tells formatValue later which object this value belongs to. The record and the old value are
  // reset together, since the record may point into that value.
  lent.of = &shown;
  lent.record = {.type = shown.exportType};
  lent.value = {};
  if (!shown.field) {
    if (auto e = readText(static_cast<RDTextObject&>(*shown.source.object), lent.text)) return e;
    // The record points into lent.text, so the text has to be complete before this call and must
    // not change while the record is lent.
    describeValue(FieldType::String, lent.text.c_str(), 0, lent.record);
    return 0;
  }
  const void* bytes = nullptr;
  if (auto e = readField(shown, lent.value)) return e;
  if (auto e = bytesOf(lent.value, bytes)) return e;
  if (lent.isText()) {
    // The field may be a number or a date, but its value has become a text. Type and description
    // follow the value here, or the text would be read as a number.
    lent.record.type = ExportValueType::Text;
    describeValue(FieldType::String, bytes, 0, lent.record);
    return 0;
  }
  // The marker for a page count not yet known must not go out as a number, so the library gets
  // null instead.
  if (bytes && shown.isPageCount && valueAs<uint32_t>(bytes) == kUnknownPages) bytes = nullptr;
  describeValue(shown.type, bytes, IsBinaryType(shown.type) ? lengthOf(lent.value.holder.get()) : 0,
                lent.record);
  return 0;
}

// The text of an object without fields is the same for all records, unless a client changes it.
ErrorCode ExportRecordValues::readText(RDTextObject& object, std::string& text) {
  if (object.GetResolvedText()) {
    // Asked first, as a text set by a client must win over the one kept in plainTexts_.
    text = object.GetText(/*lineFeeds=*/true);
  } else if (!object.HasFieldElements()) {
    const auto [at, isNew] = plainTexts_.try_emplace(&object);
    if (isNew) at->second = object.GetText(/*lineFeeds=*/true);
    text = at->second;
  } else {
    CurrentRecordValues values(reader_);
    Ref<RDParagraphArray> formatted;
    if (auto e = object.BuildFormattedParagraphs({values, {&reader_}}, formatted)) return e;
    text = formatted->GetText(/*lineFeeds=*/true);
  }
  return 0;
}

// Shared by requests that lend a plain value; `lent` decides which record is overwritten. `type`
// may be null. After a failure, *value is left as it was.
int32_t ExportRecordValues::lendValue(Object object, LentValue& lent, const ExportValue** value,
                                      ExportValueType* type) {
  const Shown* shown = findWithValue(object);
  if (!shown) return kExportWrongObject;
  if (readValue(*shown, lent)) return kExportNoMemory;
  *value = &lent.record;
  if (type) *type = lent.record.type;
  return kExportDone;
}

// ---- Values as text

ErrorCode ExportRecordValues::formatField(const Shown& shown, const void* bytes, LentFormat& lent) {
  const RDFieldFormatInstance& format = *lent.format;
  lent.text.clear();
  // A value that the format doesn't show gives an empty text, but the record still describes the
  // format.
  if (RDFieldObject::ShowsValue(shown.type, bytes, format)) {
    if (IsStringOrMemoType(shown.type)) {
      if (auto e = plainTextOf(valueText(bytes), *format.string, *shown.source.object, lent.text)) return e;
    } else {
      lent.value.Reset();
      const bool isInText = shown.source.element;  // There, each amount has its symbol.
      const uint32_t record = reader_.GetRecordNumber();
      // An amount that is not in a text shows its symbol only at the record where the object was
      // first formatted. If that is record 5, firstRecord stays 5: showSymbol is true for repeated
      // requests at record 5 and false at record 6.
      if (!shown.firstRecord) shown.firstRecord = record;
      FLValueBox nowhere{.showSymbol = isInText || shown.firstRecord == record};
      if (auto e = FLValue::FormatShownValue(lent.value, shown.type, bytes, format, nowhere)) return e;
      lent.text = lent.value.GetKeyText();
    }
  }
  lent.record = {.hasFormat = 1};
  describeFormat(format, shown.type, lent.record);
  // Set last, because describeFormat doesn't fill it and a later change to lent.text could move
  // its characters.
  lent.record.text = lent.text.c_str();
  return 0;
}

// For values that are texts already: no format applies to them, and a null text becomes an empty
// one.
void ExportRecordValues::describeText(const char* text, LentFormat& lent) {
  lent.text = text ? text : "";
  lent.record = {.currencyPosition = 1, .text = lent.text.c_str(), .hasFormat = 1};
}

// Gets the bytes of the value, resolves the format of the object, lets `change` put in what the
// library wants, and writes the text into `lent`. A null `value` is formatted as a null value.
template <class Change>
int32_t ExportRecordValues::formatValue(Object object, const ExportValue* value, LentFormat& lent,
                                        const ExportValueFormat** record, Change change) {
  const Shown* shown = findWithValue(object);
  if (!shown) return kExportWrongObject;
  *record = &lent.record;
  // A value that this object has lent is formatted from its own bytes. One that the library has made becomes
  // bytes first.
  const LentValue* const own = value == &value_.record          ? &value_
                               : value == &elementValue_.record ? &elementValue_
                                                                : nullptr;
  // The type of the field no longer fits a lent value that has become text, so the text is passed
  // on as it is.
  if (!shown->field || (own && own->isText())) {
    describeText(value ? value->text : nullptr, lent);
    return kExportDone;
  }
  ValueBytes made;
  const void* bytes = nullptr;
  // The stored bytes serve only the object they were read for. A value lent for another object
  // goes through bytesOfValue, as one from the library does, because its bytes may be of another
  // type.
  if (own && own->of == shown) {
    if (!value->isNull && bytesOf(own->value, bytes)) return kExportNoMemory;
  } else if (value) {
    made = bytesOfValue(*value, shown->type);
    // A library may hand over a day with a time. For a group by day, 3 May 14:30 is cut to 3 May,
    // or the text would show a time that the group name doesn't have. The test of data() keeps a
    // null value from being read.
    if (made.data() && namesDays(*shown->field))
      made = ValueBytes::Of(DateTime{valueAs<DateTime>(made.data()).day, kNoTime});
    bytes = made.data();
  }
  if (!resolveFieldFormat(*shown, lent.format)) return kExportWrongObject;
  // Comes after the object's own format is resolved, so the wishes of the library have the last
  // word.
  change(*shown, lent.format);
  return formatField(*shown, bytes, lent) ? kExportWrongObject : kExportDone;
}

int32_t ExportRecordValues::FormatValue(Object object, const ExportPageValueFormat* wanted, int32_t,
                                        const ExportValue* value, const ExportValueFormat** record) {
  return formatValue(object, value, format_, record, [&](const Shown& shown, auto& format) {
    if (!wanted) return;
    // The resolved format may be shared, through plainFormat or evaluated_. Changing a copy keeps
    // the wishes of this one request out of later ones.
    auto changed = std::make_shared<RDFieldFormatInstance>(*format);
    ApplyRecord(*wanted, shown.type, *changed);
    format = std::move(changed);
  });
}

int32_t ExportRecordValues::FormatElementValue(Object object, const ExportFieldValueFormat* wanted, int32_t,
                                               const ExportValue* value, const ExportValueFormat** record) {
  // Works on elementFormat_, so the record lent by FormatValue stays valid while the elements of a
  // text are formatted.
  return formatValue(object, value, elementFormat_, record, [&](const Shown& shown, auto& format) {
    if (!wanted) return;
    auto changed = std::make_shared<RDFieldFormatInstance>(*format);
    ApplyRecord(*wanted, shown.type, shown.source.element != nullptr, *changed);
    format = std::move(changed);
  });
}

// Reads and formats in one request. The value stays in `lent` beside its text, since the bytes are
// needed again for the formatting.
int32_t ExportRecordValues::lendFormattedValue(Object object, LentFormattedValue& lent,
                                               const ExportValueFormat** record, ExportValueType* type) {
  const Shown* shown = findWithValue(object);
  if (!shown) return kExportWrongObject;
  if (readValue(*shown, lent.value)) return kExportNoMemory;
  if (type) *type = lent.value.record.type;
  *record = &lent.format.record;
  if (!shown->field || lent.value.isText()) {
    describeText(lent.value.record.text, lent.format);
    return kExportDone;
  }
  const void* bytes = nullptr;
  if (!resolveFieldFormat(*shown, lent.format.format)) return kExportWrongObject;
  // Bytes are fetched only for a value that is not null in the record. For an unknown page count,
  // readValue has set isNull although the stored bytes still hold the marker, which would be
  // written out as a number.
  if (!lent.value.record.isNull && bytesOf(lent.value.value, bytes)) return kExportNoMemory;
  return formatField(*shown, bytes, lent.format) ? kExportWrongObject : kExportDone;
}

// In an export, the first record is the only one that begins a page.
int32_t ExportRecordValues::RepeatsLast(Object object, int32_t* repeats) {
  *repeats = 0;
  const Shown* shown = findWithValue(object);
  if (!shown) return kExportWrongObject;
  if (reader_.IsFirstRecord()) return kExportDone;
  if (!shown->field) {
    // The cast is sound because findWithValue lets an object without a field through only if it is
    // a text object.
    const auto& text = static_cast<const RDTextObject&>(*shown->source.object);
    *repeats = text.GetSuppressIfDuplicated() && !text.MayDifferFromLast();
    return kExportDone;
  }
  std::shared_ptr<const RDFieldFormatInstance> format;
  if (!resolveFieldFormat(*shown, format)) return kExportWrongObject;
  // Tested before the value is read, so objects that may repeat freely cost no reading.
  if (!format->common->suppressIfDuplicated) return kExportDone;
  Ref<DSDataValue> value;
  bool isSame = false;
  // A missing value is not compared and counts as not repeated, since isSame stays false.
  if (ReadShownValue(reader_, *shown->field, value) ||
      (value && RepeatsShownValue(reader_, *shown->field, *value, isSame)))
    return kExportNoMemory;
  *repeats = isSame;
  return kExportDone;
}

// ---- Grids

void ExportRecordValues::SetGridObjects(const ExportLayout* objects) {
  // Keeps only the entries that the layout itself knows. Those of the former grid go, and so do
  // those without an object, because the new grid may know their records.
  std::erase_if(shown_, [&](const auto& known) {
    const RDReportObject* object = known.second.source.object;
    return !object || !layout_.Find(known.first).object;
  });
  // These may point to entries just erased. formatValue compares the address, and a new entry
  // could come to lie at the same one; with null, a value lent before is converted from its record
  // instead.
  value_.of = elementValue_.of = nullptr;
  gridObjects_ = objects;
}

// Writes the value of a grid cell in the format of its object. If the value or the object has no
// field, the bytes are taken as text as they are, and null bytes give an empty text.
ErrorCode ExportRecordValues::GetTextInGrid(Object object, DSDataValue& value, std::string& text) {
  const void* bytes = nullptr;
  if (auto e = value.GetValuePtr(bytes)) return e;
  const Shown* shown = findWithValue(object);
  if (!value.GetField() || !shown || !shown->field) {
    text = bytes ? valueText(bytes) : std::string_view();
    return 0;
  }
  // A local one, so that the records lent to the library are left alone.
  LentFormat lent;
  if (!resolveFieldFormat(*shown, lent.format)) return QMGetCurrentError().code();
  if (auto e = formatField(*shown, bytes, lent)) return e;
  text = std::move(lent.text);
  return 0;
}

// ---- Formats

template <class Format, class Values, class Evaluate>
ErrorCode ExportRecordValues::evaluateOnce(const Format& format, std::shared_ptr<const Values>& values,
                                           Evaluate evaluate) {
  // Outside a push the number is 0, and nothing is kept. Formats without formulas skip the store
  // too, since evaluating them again counts nothing.
  const uint32_t pushed = sections_ ? sections_->GetNumber() : 0;
  if (!pushed || !format.HasFormulas()) return evaluate();
  const std::pair now{pushed, reader_.GetRecordNumber()};  // A library may go on to a record within a push.
  // What was kept holds for one push and one record. If push 3 asks for a format twice at record
  // 7, its formulas run once; at record 8, or in push 4, the store is emptied and they run again.
  if (std::exchange(evaluatedFor_, now) != now) evaluated_.clear();
  if (const auto known = evaluated_.find(&format); known != evaluated_.end()) {
    values = std::static_pointer_cast<const Values>(known->second);
    return 0;
  }
  // A failure is not kept, so the next request for this format tries again.
  if (auto e = evaluate()) return e;
  evaluated_[&format] = values;
  return 0;
}

template <class Format, class Values>
ErrorCode ExportRecordValues::resolve(const Shown& shown, const Format& format,
                                      std::shared_ptr<const Values>& values) {
  const auto evaluate = [&]() -> ErrorCode {
    FormulaContext context{&reader_};
    // Declared outside the branches because the context holds only a plain pointer to the value,
    // which has to live until Evaluate is done.
    Ref<DSDataValue> current;
    GroupValueList groups;
    // The place of a grid cell fills the context, so the result holds for that cell. This is why
    // the last line goes past evaluateOnce for grids: a result kept under the shared format would
    // reach other cells.
    if (const ExportGridPlace* place = shown.source.place) {
      if (auto e = place->Describe(context, groups)) return e;
    } else if (shown.field && format.HasFormulas()) {
      // Read only if there are formulas, which may ask for the value of the field they format.
      if (auto e = reader_.GetValue(*shown.field, RecordSlot::Current, current)) return e;
      context.currentFieldValue = current.get();
    }
    if constexpr (std::is_same_v<Format, RDFieldFormat>)
      return format.Evaluate(context, shown.type, values);
    else
      return format.Evaluate(context, values);
  };
  // The cells of a grid share their formats.
  return shown.source.place ? evaluate() : evaluateOnce(format, values, evaluate);
}

// Only a client can change a format without formulas, in the format event.
bool ExportRecordValues::resolveFieldFormat(const Shown& shown,
                                            std::shared_ptr<const RDFieldFormatInstance>& values) {
  const RDSection* section = shown.source.object->GetSection();
  // A proxy on the section is the sign that a client may have changed something. Then, as for an
  // object without a section, the kept format is passed over and resolved anew.
  if (shown.plainFormat && section && !section->GetExistingProxy()) {
    values = shown.plainFormat;
    return true;
  }
  const RDFieldFormat* format = shown.source.GetFieldFormat();
  return format && !resolve(shown, *format, values);
}

// Fills the record from the format in force, and lends it together with the values that it points into.
template <class Format, class Record, class Values>
int32_t ExportRecordValues::lendFormat(const Shown* shown, const Format* format, Record& record,
                                       std::shared_ptr<const Values>& values, const Record** lent) {
  // Callers pass null for both if the object isn't known, so this one test serves them and objects
  // that lack such a format.
  if (!shown || !format) return kExportWrongObject;
  if (resolve(*shown, *format, values)) return kExportNoMemory;
  FillRecord(record, *values);
  *lent = &record;
  return kExportDone;
}

int32_t ExportRecordValues::GetFontColour(Object object, const ExportFontInfo** font) {
  const Shown* shown = find(object);
  return lendFormat(shown, shown ? shown->source.GetFontColour() : nullptr, font_, fontValues_, font);
}

int32_t ExportRecordValues::GetBorderFormat(Object object, const ExportBorderInfo** border) {
  const Shown* shown = find(object);
  return lendFormat(shown, shown ? shown->source.object->GetAdornment() : nullptr, border_, borderValues_,
                    border);
}

int32_t ExportRecordValues::GetObjectFormat(Object object, const ExportObjectFormat** format) {
  const Shown* shown = find(object);
  return lendFormat(shown, shown ? shown->source.object->GetObjectFormat() : nullptr, object_, objectValues_,
                    format);
}

int32_t ExportRecordValues::GetFieldFormat(Object object, int32_t, const ExportFieldFormatSet** set) {
  const Shown* shown = find(object);
  const RDFieldFormat* format = shown && shown->field ? shown->source.GetFieldFormat() : nullptr;
  if (!format) return kExportWrongObject;
  std::shared_ptr<const RDFieldFormatInstance> values;
  if (resolve(*shown, *format, values)) return kExportNoMemory;
  *set = &fieldFormat_.Fill(std::move(values), shown->type);
  return kExportDone;
}

// Without a section: what holds for the whole area.
ErrorCode ExportRecordValues::resolveSection(const RDArea& area, const RDSection* section,
                                             ExportSectionFormat& record) {
  const RDSectionOptions& options = section ? section->GetSectionOptions() : area.GetOptions();
  // The record of a group that the server has formed lacks the values of hidden sections within it.
  const DSDataSourceBase* records = reader_.GetDataSource();
  // Page areas are sorted out before LevelOf is asked. With a highest level of 1, the options of
  // an area at level 2 are evaluated without the reader, and those at level 1 with it.
  const bool isWithinRecord =
      records && area.GetIdentifier().kind != AreaKind::Page &&
      LevelOf(*area.GetAreaPair()) > records->GetFormattedReport().GetRange().highestLevel;
  const FormulaContext context{isWithinRecord ? nullptr : &reader_};
  std::shared_ptr<const RDSectionOptionsInstance> values;
  if (auto e = evaluateOnce(options, values, [&] { return options.Evaluate(context, values); })) return e;
  FillRecord(record, *values);
  // Follows FillRecord, which writes the record it adjusts. The tests below come last, as they
  // hide a section whatever its options and the view say.
  layout_.AdjustToView(record, area, !section);
  // Below a group that keeps its records hidden, nothing shows.
  const SkipLevel collapsed = reader_.GetSkipLevel();
  // The skip level itself is hidden too: if it is 2, areas at levels 2 and 3 don't show, while one
  // at level 1 is left as it is.
  if (collapsed && area.GetIdentifier().kind != AreaKind::Page && LevelOf(*area.GetAreaPair()) >= *collapsed)
    record.shown.value = 0;
  if (isLeftOut(reader_)) record.shown.value = 0;
  return 0;
}

// Answers no outside a push, where GetNumber gives 0.
bool ExportRecordValues::countsByConditions(const RDSection& section) {
  return sections_ && sections_->GetNumber() && layouts_.GetSectionLayout(section).ChangesVariables();
}

// To format objects of the section, or to see whether it is blank, runs their conditions. What these count is
// taken back, since they run once for the export anyway.
template <class Format>
ErrorCode ExportRecordValues::withoutCounting(const RDSection* section, Format format) {
  if (!section || !countsByConditions(*section)) return format();
  Ref<FLVariableValueSet> variables;
  // Saved before `format` runs. A counter that goes from 4 to 5 in it stands at 4 again after a
  // run that succeeds.
  if (auto e = reader_.EvaluateVariables(variables, FLValueSetKind::Printing)) return e;
  if (auto e = format()) return e;
  return reader_.RestoreVariables(variables.get());
}

// As on pages, they run also where the library asks for no colours and borders: formulas elsewhere may go on
// from what they count. The others run with them, each in its turn, since they may read that; but behind a
// subreport they wait for what it finds out. One that fails is told only to a library that asks for it.
void ExportRecordValues::runConditionsThatCount(const RDSection& section) {
  bool isBehindSubreport = false;
  for (const PFObjectLayout& layout : layouts_.GetSectionLayout(section).GetObjects()) {
    // Comes before the flag is updated, so a subreport still runs its own conditions; only objects
    // after it are held back, unless they change variables themselves.
    if (isBehindSubreport && !layout.changesVariables) continue;
    isBehindSubreport |= layout.object->IsSubreportObject();
    // Built by hand, since there is no library record here by which find could look the object up.
    Shown shown{.source = {.object = layout.object}};
    shown.field = shown.source.GetField();
    if (shown.field) shown.type = shown.field->GetValueType();
    const auto run = [&]<class Format>(const Format* format) {
      if (!format || !format->HasFormulas()) return;
      auto values = format->values();
      // Goes through evaluateOnce, so a later request for this format gets the kept result and
      // counts nothing again. The answer can be dropped because a failure isn't kept: that request
      // evaluates the format once more and reports it.
      static_cast<void>(resolve(shown, *format, values));
    };
    run(shown.source.GetFieldFormat());
    run(layout.object->GetObjectFormat());
    run(layout.object->GetAdornment());
    if (!layout.object->IsTextObject()) run(shown.source.GetFontColour());
  }
}

int32_t ExportRecordValues::GetSectionFormat(Object object, const ExportSectionFormat** format) {
  // The record may stand for an object, a section or an area. An object leads to its section; for
  // an area `section` stays null, and what holds for the whole area is answered.
  const ExportSource source = layout_.Find(object);
  const RDSection* section = source.object ? source.object->GetSection() : source.section;
  const RDArea* area = section ? section->GetArea() : source.area;
  if (!area) return kExportWrongObject;
  if (resolveSection(*area, section, section_)) return kExportNoMemory;
  const bool counts = section && countsByConditions(*section);
  // The costly part is needed only for a section that shows so far and either hides when blank or
  // has conditions that count.
  if (section && section_.shown.value && (section_.suppressIfBlank.value || counts)) {
    // In a hidden area, objects don't run their conditions, and the record may lack their values.
    ExportSectionFormat ofArea{};
    if (resolveSection(*area, nullptr, ofArea)) return kExportNoMemory;
    if (ofArea.shown.value && ofArea.shownForDrillDown.value) {
      if (section_.suppressIfBlank.value) {
        bool blank = false;
        reader_.firstOnPage = reader_.IsFirstRecord();  // as for RepeatsLast
        if (withoutCounting(section, [&] { return FindWhetherBlank(*section, reader_, blank); }))
          return kExportNoMemory;
        if (blank) section_.shown.value = 0;
      }
      // Follows the blank test, which has taken back what it counted. It also runs for a section
      // just found blank, so the counters move on once either way.
      if (counts) runConditionsThatCount(*section);
    }
  }
  *format = &section_;
  return kExportDone;
}

// ---- Pictures

int32_t ExportRecordValues::lendPicture(Object object, LentPicture& lent, const ExportPicture** picture) {
  const Shown* shown = find(object);
  // Fields and the elements of texts are lent as values, not as pictures.
  if (!shown || shown->source.element || shown->source.object->IsFieldObject()) return kExportWrongObject;
  // An object that shows no picture is no failure: readPicture returns early, and the library gets
  // this record without bytes.
  lent.record = {.kind = ExportPictureKind::Encoded};
  lent.value = nullptr;
  const auto read = [&] {
    return guarded([&] { return readPicture(*shown, lent); });
  };
  // Formatting the object for its picture runs its conditions, and a request for a picture must
  // not move the counters.
  if (withoutCounting(shown->source.object->GetSection(), read)) return kExportNoMemory;
  *picture = &lent.record;
  return kExportDone;
}

int32_t ExportRecordValues::GetElementPicture(Object object, const ExportPicture** picture) {
  const int32_t answer = lendPicture(object, elementPicture_, picture);
  // A wrong object is an ordinary answer and is not reported; only failures within the engine
  // reach the document.
  if (answer == kExportNoMemory)
    reader_.GetReportDefinition().GetDocument()->ReportError(QMGetCurrentError().code());
  return answer;
}

// A picture file that is shown whole goes as it is. A chart is recorded, and all else drawn, as it is for a
// page.
ErrorCode ExportRecordValues::readPicture(const Shown& shown, LentPicture& lent) {
  RDReportObject& object = *shown.source.object;
  std::unique_ptr<PFFormattedObject> formatted;
  bool dropped = false;
  if (auto e = object.CreateFormattedObject(formatted, reader_)) return e;
  if (!formatted) return 0;
  if (auto e = formatted->Format(dropped, {.reader = reader_, .measuring = measuring_, .noRetry = true}))
    return e;
  // An object that its format hides, or that drops out while it is formatted, gives no picture.
  // The size below is that of the formatted object, not of the picture file.
  if (dropped || !formatted->IsVisible()) return 0;
  lent.record.width = formatted->GetSize().cx;
  lent.record.height = formatted->GetSize().cy;

  if (object.IsBlobFieldObject() && shown.field) {
    const void* bytes = nullptr;
    if (auto e = reader_.GetValue(*shown.field, RecordSlot::Current, lent.value)) return e;
    if (auto e = bytesOf(lent.value.get(), bytes)) return e;
    const std::string_view file(static_cast<const char*>(bytes), bytes ? lengthOf(lent.value.get()) : 0);
    const bool isWhole = static_cast<const RDBlobFieldObject&>(object).GetCropScale().crop == Rect{};
    // The file is passed on only if its own bytes show the same as the page does: uncropped, a
    // known picture, no EPS with a preview, and no JPEG that has to be turned. Whatever fails one
    // of these tests is drawn below.
    if (isWhole && isPicture(file) && !file.starts_with(kPostScript) &&
        orientationOfJpeg(file) == kNotTurned) {
      // Points into the value, which lent.value keeps alive as long as the picture is lent.
      lent.record.bytes = file.data();
      lent.record.length = uint32_t(file.size());
      return 0;
    }
  }
  // A value may be no picture, and a chart may have no records.
  if (auto* graphic = dynamic_cast<const PFFormattedGraphicObject*>(formatted.get());
      graphic && !graphic->HasPicture())
    return 0;
  if (object.IsChartObject()) {
    Block metafile;
    if (auto e = recordPictureOfPage(*formatted, &measuring_, metafile)) return e;
    lent.record.kind = ExportPictureKind::Metafile;
    // Kept in `lent`, as the block is gone when this method returns and the record needs bytes
    // that stay.
    lent.drawn = bytesOf(metafile);
    lent.record.bytes = lent.drawn.data();
    lent.record.length = uint32_t(lent.drawn.size());
    return 0;
  }
  Block copied;
  if (auto e = object.IsAnalysisObject()
                   ? drawPictureOfPage(*formatted, kExportPictureZoom, &measuring_, copied)
                   : copyPictureOfPage(*formatted, /*asVectors=*/false, &measuring_, copied))
    return e;
  lent.drawn = bytesOf(copied);
  // The copy may be a picture file already. If not, it is read as a bitmap and written as PNG, so
  // that the kind Encoded holds for the bytes; what can't be read as a bitmap is an error.
  if (!isPicture(lent.drawn)) {
    const std::optional<Bitmap> bitmap = readDib(lent.drawn);
    if (!bitmap) return QMSetError(error::notSupported);
    lent.drawn = writePng(*bitmap);
  }
  lent.record.bytes = lent.drawn.data();
  lent.record.length = uint32_t(lent.drawn.size());
  return 0;
}

// ---- Texts

int32_t ExportRecordValues::GetTextObjectContent(Object object, const ExportTextInfo** text,
                                                 ExportValueType* type) {
  const Shown* shown = findWithValue(object);
  // Meant for fields that hold text. A text object has no field of its own and is refused here;
  // GetTextObjectLines serves it.
  if (!shown || !shown->field || !IsStringOrMemoType(shown->type)) return kExportWrongObject;
  const RDFieldFormat* format = shown->source.GetFieldFormat();
  const RDFontColour* look = shown->source.GetFontColour();
  if (!format || !look) return kExportWrongObject;
  std::shared_ptr<const RDFieldFormatInstance> values;
  std::shared_ptr<const RDFontColourInstance> fontAndColour;
  Ref<DSDataValue> value;
  const void* bytes = nullptr;
  // The calls run from left to right and stop at the first failure, so DescribeValue is reached
  // only when the bytes and both formats are there.
  if (reader_.GetValue(*shown->field, RecordSlot::Current, value) || bytesOf(value.get(), bytes) ||
      resolve(*shown, *format, values) || resolve(*shown, *look, fontAndColour) ||
      content_.DescribeValue(valueText(bytes), *values->string, *fontAndColour, *shown->source.object, *text))
    return kExportNoMemory;
  if (type) *type = shown->exportType;
  return kExportDone;
}

int32_t ExportRecordValues::GetTextObjectLines(Object object, const ExportTextLayout** layout) {
  const Shown* shown = find(object);
  if (!shown || !shown->source.object->IsTextObject()) return kExportWrongObject;
  const auto& text = static_cast<const RDTextObject&>(*shown->source.object);
  const RDFontColour* look = text.GetFontColourOverride();
  // A text set by a client is laid out as given. Otherwise the fields are filled from the current
  // record, the same choice as in readText, so that lines and value agree.
  CurrentRecordValues values(reader_);
  Ref<RDParagraphArray> paragraphs;
  if (const auto& given = text.GetResolvedText())
    paragraphs = text.BuildResolvedParagraphs(*given, look);
  else if (text.BuildFormattedParagraphs({values, {&reader_}, look}, paragraphs))
    return kExportNoMemory;
  return lines_.DescribeLines(text, *paragraphs, *layout) ? kExportNoMemory : kExportDone;
}

int32_t ExportRecordValues::GetSubreportName(Object object, const char** name) {
  const Shown* shown = find(object);
  if (!shown || !shown->source.object->IsSubreportObject()) return kExportWrongObject;
  const auto& subreport = static_cast<const RDSubreportObject&>(*shown->source.object);
  // Emptied first: if the subreport lacks its record, the caption isn't evaluated, and the library
  // must get an empty name rather than the one lent before.
  subreportName_.clear();
  if (!subreport.LacksRecord(reader_) && evaluateOnDemandCaption(subreport, {&reader_}, subreportName_))
    return kExportNoMemory;
  *name = subreportName_.c_str();
  return kExportDone;
}

}  // namespace vr
