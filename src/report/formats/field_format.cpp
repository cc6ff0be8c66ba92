/*
 * Handles the parts of a field's format as one: gathers their values, resolves their formulas, and
 * stores or reads them in records, archives and pages. The loops over the parts go through
 * forEachPart, so its order is also the order of the stored forms. values() keeps one shared set
 * of the parts' values. Evaluate hands out that set, or a copy in which the results of formulas
 * replace single parts. Page content is written from such a set and not from the format, so it
 * holds whatever was resolved before.
 */
#include "report/formats/field_format.h"

#include "report/formats/border.h"
#include "report/formats/font_colour.h"
#include "report/formats/section_options.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

// The first pair of marks encloses a format in records, the second pair in page content.
constexpr uint16_t kStartTag = 234, kEndTag = 235, kPageStartTag = 16, kPageEndTag = 17;

struct ArchivedFontValues : RDFontColour {  // without formulas
  ErrorCode SerializeEx(QMArchive& archive) override { return readArchivedValues(archive); }
};

// The strings are the names by which archives know the classes, so they do not follow a renamed
// C++ type. ArchivedFontValues already goes under another name.
constexpr ArchivedClass kArchivedClasses[] = {
    archived<RDFieldFormat>("RDFieldFormat"),
    archived<RDFontColour>("RDFontColour"),
    archived<ArchivedFontValues>("RDFontColourInstance"),
    archived<RDAdornmentType>("RDAdornmentType"),
    archived<RDSectionOptions>("RDSectionOptions"),
};

// Records and archives have the currency before the number, the other forms behind it.
enum class Order { NumberFirst, CurrencyFirst };

// Visits the parts of a format until `visit` answers an error.
template <class Format, class Visit>
ErrorCode forEachPart(Format& f, Order order, Visit visit) {
  const bool numberFirst = order == Order::NumberFirst;
  ErrorCode e;
  (e = visit(f.common)) || (e = visit(numberFirst ? f.number : f.currency)) ||
      (e = visit(numberFirst ? f.currency : f.number)) || (e = visit(f.boolean)) || (e = visit(f.date)) ||
      (e = visit(f.time)) || (e = visit(f.dateTime)) || (e = visit(f.string));
  // Holds the first error, because || stops at an answer other than 0, or else the 0 of the last
  // part.
  return e;
}

// For steps whose outcome must not stop the walk: the wrapper answers 0 for each part, so the
// result can be dropped.
template <class Format, class Visit>
void forAllParts(Format& format, Visit visit) {
  static_cast<void>(forEachPart(format, Order::NumberFirst, [&](auto& part) {
    visit(part);
    return ErrorCode{};
  }));
}

template <class Step>
ErrorCode lastFailureOf(RDFieldFormat& format, Step step) {
  // A failure does not keep the later parts from getting the step. Each new failure replaces the
  // one kept here: if number and date fail, the caller gets that of date. It is made current again
  // at the end, since other steps have run in between.
  QMErrorInfoPtr last;
  forAllParts(format, [&](RDFormatOptionsBase& part) {
    if (auto e = step(part)) last = QMMakeCurrentError(e);
  });
  return last ? QMSetCurrentError(last) : 0;
}

ErrorCode writePageMark(QMTSLVStream& stream, uint16_t tag) {
  if (auto e = stream.BeginRecord(tag, kPageRecordVersion, 0)) return e;
  return stream.EndRecord();
}

}  // namespace

void registerFormatClasses() {
  registerArchivedClasses(kArchivedClasses);
}

const std::shared_ptr<const RDFieldFormatInstance>& RDFieldFormat::values() const {
  const RDFieldFormatInstance* v = values_.get();
  // The parts' values are held by shared pointers, so this compares addresses and not contents. A
  // change is noticed only if the part then gives out another object. Sets handed out earlier stay
  // as they were, because a new one is made.
  if (!v || v->common != common.values() || v->number != number.values() ||
      v->currency != currency.values() || v->boolean != boolean.values() || v->date != date.values() ||
      v->time != time.values() || v->dateTime != dateTime.values() || v->string != string.values())
    values_ = std::make_shared<RDFieldFormatInstance>(
        RDFieldFormatInstance{common.values(), number.values(), currency.values(), boolean.values(),
                              date.values(), time.values(), dateTime.values(), string.values()});
  return values_;
}

ErrorCode RDFieldFormat::Evaluate(const FormulaContext& context, FieldType type,
                                  std::shared_ptr<const RDFieldFormatInstance>& result) const {
  using Values = RDFieldFormatInstance;
  std::shared_ptr<Values> resolved;  // made for the first part that has a formula
  auto resolve = [&](const auto& part, auto Values::*place) -> ErrorCode {
    if (!context.reader || !part.HasFormulas()) return 0;
    // Copies the pointers to the parts' values, so the cached set stays untouched and unresolved
    // parts are still shared.
    if (!resolved) resolved = std::make_shared<Values>(*values());
    return part.Evaluate(context, (*resolved).*place);
  };
  auto resolveForType = [&]() -> ErrorCode {
    if (auto e = resolve(common, &Values::common)) return e;
    // Asked before the numeric types, so that a currency gets its own part even if IsNumericType
    // counts it as a number.
    if (type == FieldType::Currency) return resolve(currency, &Values::currency);
    if (IsNumericType(type)) return resolve(number, &Values::number);
    if (type == FieldType::String || IsMemoType(type)) return resolve(string, &Values::string);
    if (type == FieldType::Boolean) return resolve(boolean, &Values::boolean);
    if (type == FieldType::Date) return resolve(date, &Values::date);
    if (type == FieldType::Time) return resolve(time, &Values::time);
    // A type without a part of its own fails here even if the format has no formulas.
    if (type != FieldType::DateTime) return QMSetError(error::notSupported);
    if (auto e = resolve(dateTime, &Values::dateTime)) return e;
    if (auto e = resolve(date, &Values::date)) return e;
    return resolve(time, &Values::time);
  };
  if (auto e = resolveForType()) {
    // The caller gets no set in which only some of the formulas are resolved.
    result = nullptr;
    return e;
  }
  if (resolved)
    result = std::move(resolved);
  else
    result = values();
  return 0;
}

bool RDFieldFormat::HasFormulas() const {
  bool any = false;
  forAllParts(*this, [&](const RDFormatOptionsBase& part) { any = any || part.HasFormulas(); });
  return any;
}

bool RDFieldFormat::HoldsFormulas() const {
  bool any = false;
  forAllParts(*this, [&](const RDFormatOptionsBase& part) { any = any || part.HoldsFormulas(); });
  return any;
}

void RDFieldFormat::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  forAllParts(*this, [&](const RDFormatOptionsBase& part) { part.GetUsedFields(fields, walk); });
}

ErrorCode RDFieldFormat::SetCurrentFieldValueSource(RDFieldDefinition* shown) {
  return lastFailureOf(*this, [&](auto& part) { return part.SetCurrentFieldValueSource(shown); });
}

ErrorCode RDFieldFormat::SetOwnerObject(RDReportObject* owner) {
  return lastFailureOf(*this, [&](auto& part) { return part.SetOwnerObject(owner); });
}

// ---- Stored forms

ErrorCode RDFieldFormat::WriteTSLV(QMTSLVStream& stream) const {
  if (auto e = writeEndMark(stream, kStartTag)) return e;  // Both marks are records without contents.
  if (auto e = forEachPart(*this, Order::CurrencyFirst, [&](auto& part) { return part.WriteTSLV(stream); }))
    return e;
  return writeEndMark(stream, kEndTag);
}

ErrorCode RDFieldFormat::ReadTSLV(QMTSLVStream& stream) {
  if (auto e = readEndMark(stream, kStartTag)) return e;
  if (auto e = forEachPart(*this, Order::CurrencyFirst, [&](auto& part) { return part.ReadTSLV(stream); }))
    return e;
  return readEndMark(stream, kEndTag);
}

ErrorCode RDFieldFormat::LoadTSLV(QMTSLVStream& stream, std::unique_ptr<RDFieldFormat>& result) {
  return loadNewFormat(stream, result);
}

ErrorCode RDFieldFormat::SerializeEx(QMArchive& archive) {
  constexpr int kVersionWords = 3;  // One word for the base of all formats, one for its values, and its own.
  // These words stand before the contents, so they must be taken off the archive before the first
  // part is read.
  for (int i = 0; i < kVersionWords; ++i)
    if (auto e = beginOlderForm(archive)) return e;
  return forEachPart(*this, Order::CurrencyFirst, [&](auto& part) { return part.SerializeEx(archive); });
}

ErrorCode RDFieldFormat::ReadFromArchive(QMArchive& archive, std::unique_ptr<RDFieldFormat>& result) {
  return archive.ReadObject(result);
}

ErrorCode RDFieldFormat::WriteArchive(QMArchive& archive) const {
  return forEachPart(*this, Order::NumberFirst, [&](auto& part) {
    if (auto e = archive.WriteBool(true)) return e;
    return part.WriteArchive(archive);
  });
}

ErrorCode RDFieldFormat::ReadArchive(QMArchive& archive, RDReportDefinition& report) {
  return forEachPart(*this, Order::NumberFirst, [&](auto& part) {
    uint16_t present = 0;
    // For a part marked as absent, e is 0: the part keeps its values and the walk goes on with the
    // next one.
    if (auto e = archive.ReadWord(present); e || !present) return e;
    return part.ReadArchive(archive, report);
  });
}

ErrorCode RDFieldFormatInstance::WritePageContent(QMTSLVStream& stream, bool allParts) const {
  auto write = [&](auto& part) {
    // Needs the qualifier, because inside this class the bare name finds the member function,
    // which hides the free one.
    return vr::WritePageContent(stream, *part);
  };
  if (auto e = writePageMark(stream, kPageStartTag)) return e;
  if (auto e = allParts ? forEachPart(*this, Order::NumberFirst, write) : write(string)) return e;
  return writePageMark(stream, kPageEndTag);
}

}  // namespace vr
