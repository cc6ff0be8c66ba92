/*
 * Answers what formulas ask about their report while they are compiled and evaluated. Questions
 * about fields, groups and alerts go to the report definition and its field manager, and questions
 * about records go to the attached reader. Fields and groups leave here as the base types of the
 * formula library and are cast back without a check when a formula passes them in again. The
 * stored form holds only the variables between two marks, so loading takes the report from the
 * stream, while the older archive form carries a reference to it.
 */
#include "report/definition/formula_interface.h"

#include "framework/base/text.h"
#include "report/bands/areas.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/constant_fields.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_field.h"
#include "report/formats/report_currency.h"
#include "report/needs/grids.h"
#include "report/objects/object_records.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

constexpr uint16_t kInterfaceTag = 276, kInterfaceEndTag = 277;

// Formulas meet only the fields and groups that they got from here.
RDFieldDefinition& own(FLField& field) {
  return static_cast<RDFieldDefinition&>(field);
}

// The field manager fills a pointer of its own field type, which cannot bind to an FLField*&, so
// the search fills a local one that is converted afterwards. A failure gives null even if the
// search had already set the pointer. A search that returns 0 and leaves the pointer alone gives
// null without an error.
template <class Field, class Find>
ErrorCode handOut(FLField*& result, Find find) {
  Field* field = nullptr;
  const ErrorCode failure = find(field);
  result = failure ? nullptr : field;
  return failure;
}

}  // namespace

RDReportFormulaInterface::RDReportFormulaInterface(RDReportDefinition* report) : report_(report) {}
RDReportFormulaInterface::~RDReportFormulaInterface() = default;

// Setting the reader that is already attached changes nothing, and null detaches it. What
// GetCurrencyFormat has kept stays over a change of readers.
void RDReportFormulaInterface::SetRecordReader(DSRecordReader* reader) {
  if (reader != reader_.get()) reader_ = Ref<DSRecordReader>(reader);
}

// Until a reader is attached the format is worked out anew at each call, and the first result with
// a reader is kept for good. The pointer leads into this object, so a call before that time may
// change what an earlier pointer shows.
const RDNumericFieldFormatInstance* RDReportFormulaInterface::GetCurrencyFormat() {
  if (!isCurrencyKnown_ && report_) {
    currency_ = CurrencyFormatOf(*report_);
    isCurrencyKnown_ = reader_ != nullptr;  // While the report is loaded, objects are still missing.
  }
  return currency_ ? &*currency_ : nullptr;
}

// ---- Variables

FLFormulaVariableManager* RDReportFormulaInterface::GetMainReportVariableManager() {
  // Goes up one document only. Null comes back if the report has no document, or if its document
  // has no parent, as in a main report.
  RDReportDocument* parent = report_->GetDocument() ? report_->GetDocument()->GetParentDocument() : nullptr;
  RDReportFormulaInterface* host = parent ? parent->GetFormulaInterface() : nullptr;
  return host ? &host->GetVariableManager() : nullptr;
}

FLVariableValueSet* RDReportFormulaInterface::GetRecordSourceState() {
  return reader_ ? reader_->GetVariableValues() : nullptr;
}

// While a WithinReport lives, the reader around the subreport supplies its own variables here, and
// it goes before the attached reader. Otherwise the attached reader is asked for the values that
// it knows of the main report.
FLVariableValueSet* RDReportFormulaInterface::GetMainReportValueSet() {
  if (around_) return around_->GetVariableValues();
  return reader_ ? reader_->GetMainReportVariableValues() : nullptr;
}

// ---- While compiling

bool RDReportFormulaInterface::ForEachField(const std::function<bool(FLField&)>& visit) {
  // The selection and search formulas are visited before those of the field manager, and the
  // report may lack some of them. The first visit that answers false ends the walk and makes the
  // result false.
  for (RDFormulaFieldDefinition* builtIn :
       {report_->GetRecordSelectionFormula(), report_->GetGroupSelectionFormula(),
        report_->GetSupplementarySelectionFormula(), report_->GetRecordSearchFormula(),
        report_->GetGroupSearchFormula()})
    if (builtIn && !visit(*builtIn)) return false;
  return report_->GetFieldManager().ForEachField(FieldKind::Formula, visit);
}

ErrorCode RDReportFormulaInterface::LookupField(std::string_view name, FLField*& result) {
  return handOut<RDFieldDefinition>(
      result, [&](auto& field) { return report_->GetFieldManager().FindFieldByName(name, field); });
}

FLAlert* RDReportFormulaInterface::FindAlert(std::string_view name) {
  return report_->FindReportAlert(name);
}

ErrorCode RDReportFormulaInterface::GetSummaryField(FLAreaPair* group, FLField& summarized, int32_t operation,
                                                    FLField* second, int32_t number, FLField*& result) {
  // A null group stays null through the cast and reaches the field manager as such. The number is
  // cut to 16 bits, so 65537 would arrive as 1.
  const SummaryOperands operands{&own(summarized), VRSummaryType(operation), second ? &own(*second) : nullptr,
                                 uint16_t(number)};
  return handOut<RDSummaryFieldDefinition>(result, [&](auto& field) {
    return report_->GetFieldManager().GetGroupSummaryField(static_cast<RDAreaPair*>(group), operands, field);
  });
}

ErrorCode RDReportFormulaInterface::CreateSpecialVarField(int32_t kind, FLField*& result) {
  return handOut<RDSpecialVarFieldDefinition>(result, [&](auto& field) {
    return report_->GetFieldManager().GetSpecialVarField(VRSpecialVarType(kind), field);
  });
}

ErrorCode RDReportFormulaInterface::CreateGroupNameField(int32_t ownerKind, FLAreaPair& group,
                                                         FLField*& result) {
  // The field manager looks for the name by owner kind and group number, not by the pair itself,
  // so the number is read at the time of the call.
  const uint16_t number = static_cast<RDAreaPair&>(group).GetIdentifier().groupNumber;
  return handOut<RDGroupNameFieldDefinition>(result, [&](auto& field) {
    return report_->GetFieldManager().GetGroupNameField(GroupOwner(ownerKind), number, field);
  });
}

// Only the kind is compared and the group number is left out, so among several pairs of one kind
// the first is taken. FindGroupCondition tells groups apart.
FLAreaPair* RDReportFormulaInterface::FindAreaPair(int32_t kind) {
  for (auto& pair : report_->GetAreaPairs())
    if (pair->GetIdentifier().kind == AreaKind(kind)) return pair.get();
  return nullptr;
}

// The last parameter is not needed: whoever calls it asks for exactly this condition.
FLAreaPair* RDReportFormulaInterface::FindGroupCondition(FLField& field, int32_t condition, bool) {
  for (uint16_t i = 0; i < report_->GetNumberOfGroups(); ++i) {
    RDGroupAreaPair* group = report_->GetGroupAreaPair(i);
    const RDGroupOptions& options = group->GetGroupOptions();
    // Fields are compared by identity, not by name. If groups 0 and 2 have the same field and
    // condition, group 0 is the answer.
    if (options.GetConditionField() == &own(field) && options.GetCondition() == condition) return group;
  }
  return nullptr;
}

bool RDReportFormulaInterface::IsFieldConstantOverGroup(FLField& field, FLFormula&,
                                                        std::span<FLField* const> used) {
  // A span of base pointers cannot pass as a vector of derived ones, so each pointer is cast on
  // its own.
  std::vector<RDFieldDefinition*> fields;
  for (FLField* one : used) fields.push_back(&own(*one));
  return CanEvaluateWithFields(*report_, own(field), fields);
}

bool RDReportFormulaInterface::IsFieldConstantForLevel(FLField& field, FLFormula& formula) {
  // The cast holds only for formulas that are fields of a report, as those from ForEachField are.
  return CanEvaluateLinkedFormula(*report_, own(field), static_cast<RDFormulaFieldDefinition&>(formula));
}

std::optional<int32_t> RDReportFormulaInterface::LookupDateGroupCondition(std::string_view name) {
  return LookupGroupConditionName(name, FieldType::Date);
}
std::optional<int32_t> RDReportFormulaInterface::LookupTimeGroupCondition(std::string_view name) {
  return LookupGroupConditionName(name, FieldType::Time);
}
std::optional<int32_t> RDReportFormulaInterface::LookupDateTimeGroupCondition(std::string_view name) {
  return LookupGroupConditionName(name, FieldType::DateTime);
}
std::optional<int32_t> RDReportFormulaInterface::LookupBooleanGroupCondition(std::string_view name) {
  return LookupGroupConditionName(name, FieldType::Boolean);
}

// Despite its name it tells whether texts are compared with their letter case (formula/host.h).
bool RDReportFormulaInterface::IsRecordDataOnly() {
  return !report_->IsCaseInsensitiveCompare();
}

// In a subreport, which is a report with a parent definition, the answer is true only if the
// caller passes evenInSubreport. Without a reader it is false in either case.
bool RDReportFormulaInterface::AreFieldValuesAvailable(bool evenInSubreport) {
  return reader_ && (evenInSubreport || !report_->GetParentDefinition());
}

// ---- While evaluating

ErrorCode RDReportFormulaInterface::readValue(FLField& field, RecordSlot slot, FLDataValue& value) {
  // Cleared before the reader is asked, so that without one the caller gets null and success, not
  // what an earlier call left in the variable.
  value = nullptr;
  return reader_ ? reader_->GetValue(own(field), slot, value) : 0;
}

// Callers may pass the same lists again, so both are emptied first. Without a reader they stay
// empty, and that counts as success.
ErrorCode RDReportFormulaInterface::readValues(FLField& field, RecordSlot slot, Values& values,
                                               RangeFlags& flags) {
  values.clear();
  flags.clear();
  return reader_ ? reader_->GetValues(own(field), slot, values, flags) : 0;
}

// This getter and the five after it differ only in the record slot and in whether they read one
// value or a list. What happens without a reader is settled in readValue and readValues alone.
ErrorCode RDReportFormulaInterface::GetPreviousFieldValue(FLField& field, Values& values, RangeFlags& flags) {
  return readValues(field, RecordSlot::Previous, values, flags);
}
ErrorCode RDReportFormulaInterface::GetFieldValue(FLField& field, Values& values, RangeFlags& flags) {
  return readValues(field, RecordSlot::Current, values, flags);
}
ErrorCode RDReportFormulaInterface::GetNextFieldValue(FLField& field, Values& values, RangeFlags& flags) {
  return readValues(field, RecordSlot::Next, values, flags);
}
ErrorCode RDReportFormulaInterface::GetPreviousFieldData(FLField& field, FLDataValue& value) {
  return readValue(field, RecordSlot::Previous, value);
}
ErrorCode RDReportFormulaInterface::GetFieldData(FLField& field, FLDataValue& value) {
  return readValue(field, RecordSlot::Current, value);
}
ErrorCode RDReportFormulaInterface::GetNextFieldData(FLField& field, FLDataValue& value) {
  return readValue(field, RecordSlot::Next, value);
}

// Without a reader this and the next two questions are answered with false, so a record can be
// neither the first nor the last.
bool RDReportFormulaInterface::IsInRepeatedGroupHeader() {
  return reader_ && reader_->inRepeatedGroupHeader;
}
bool RDReportFormulaInterface::IsOnFirstRecord() {
  return reader_ && reader_->IsFirstRecord();
}
bool RDReportFormulaInterface::IsOnLastRecord() {
  return reader_ && reader_->IsLastRecord();
}
void* RDReportFormulaInterface::GetUserFunctionState() {
  return reader_ ? reader_->GetUserFunctionState() : nullptr;
}

// ---- Grids

std::optional<FieldType> RDReportFormulaInterface::GetObjectValueType(RDReportObject* object,
                                                                      std::string_view name) {
  // Only a field object inside a cross-tab can name a row or column value. The owning grid is cast
  // with a check, and one that does not provide GridContents gives no type.
  if (!object || !object->IsFieldObjectInCrossTab()) return {};
  auto* grid = dynamic_cast<GridContents*>(object->GetOwningGridObject());
  return grid ? grid->GetRowColumnValueType(name) : std::nullopt;
}

// Both names are lowered before they are compared, the wanted one just once. With entries "Total"
// and "TOTAL", the name "total" finds whichever stands first. A missing table and a missing name
// both give null.
DSDataValue* RDReportFormulaInterface::FindNamedItem(const FLNamedValues* table, std::string_view name) {
  if (!table) return nullptr;
  const std::string wanted = lowerText(name);
  const auto found =
      std::ranges::find_if(*table, [&](auto& entry) { return lowerText(entry.name) == wanted; });
  return found == table->end() ? nullptr : found->value;
}

// ---- Stored forms

ErrorCode RDReportFormulaInterface::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = writeEndMark(stream, kInterfaceTag)) return e;
  if (auto e = SaveVariablesTSLV(stream)) return e;
  return writeEndMark(stream, kInterfaceEndTag);
}

ErrorCode RDReportFormulaInterface::LoadTSLV(QMTSLVStream& stream,
                                             std::unique_ptr<RDReportFormulaInterface>& result) {
  result = nullptr;
  // The record does not name its report, so the stream must already know the definition. The
  // result is handed over only after the closing mark has been read, so after any failure it is
  // null and the half-read object is gone.
  if (!definitionOf(stream)) return QMSetError(error::notSupported);
  auto host = std::make_unique<RDReportFormulaInterface>(definitionOf(stream));
  if (auto e = readEndMark(stream, kInterfaceTag)) return e;
  if (auto e = host->LoadVariablesTSLV(stream)) return e;
  if (auto e = readEndMark(stream, kInterfaceEndTag)) return e;
  result = std::move(host);
  return 0;
}

ErrorCode RDReportFormulaInterface::SerializeEx(QMArchive& archive) {
  RDFieldManager* fields = nullptr;
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = archive.ReadObjectReference(report_)) return e;
  // This reference is read only to get past it, since the report leads to its field manager. The
  // order of the two references is that of the archive, and the variables come after them.
  if (auto e = archive.ReadObjectReference(fields)) return e;
  return report_ ? FLFormulaInterface::SerializeEx(archive) : QMSetError(error::notSupported);
}

}  // namespace vr
