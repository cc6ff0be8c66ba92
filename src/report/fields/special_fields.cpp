/*
 * Supplies three kinds of field: special fields, whose traits come from one table; group names,
 * which look up their group whenever they are asked; and SQL expressions, which the report's text
 * builder checks and resolves to columns. Counts of uses and holds steer them. The first use of
 * "page N of M" counts its two parts and the first use of an unchecked expression checks it; the
 * last release undoes this, and a group name then leaves its owner. Each kind has a tagged record
 * of its own, written and read by the same method.
 */
#include "report/fields/special_fields.h"

#include "framework/app/message.h"
#include "platform/base/enum_size.h"
#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_record_sink.h"
#include "report/fields/sql_expression.h"
#include "report/needs/grids.h"
#include "report/objects/report_object.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kSpecialVarTag = 120, kGroupNameTag = 121, kSQLExpressionTag = 129;

// The fixed traits of a special field: its value type, when it can be evaluated, and its word in
// formulas. Rows are found by index, so their order must follow VRSpecialVarType; the assertion
// below the table checks only how many there are.
struct SpecialVarRow {
  FieldType type;
  EvaluationLevel level;
  std::string_view keyword;
};

using enum EvaluationLevel;
// clang-format off
constexpr SpecialVarRow kSpecialVars[] = {  // by VRSpecialVarType
    {FieldType::Date,   BeforeReading, "PrintDate"},
    {FieldType::Time,   BeforeReading, "PrintTime"},
    {FieldType::Date,   BeforeReading, "ModificationDate"},
    {FieldType::Time,   BeforeReading, "ModificationTime"},
    {FieldType::Date,   BeforeReading, "DataDate"},
    {FieldType::Time,   BeforeReading, "DataTime"},
    {FieldType::Int32u, WhilePrinting, "RecordNumber"},
    {FieldType::Int32u, WhilePrinting, "PageNumber"},
    {FieldType::Int32u, WhilePrinting, "GroupNumber"},
    {FieldType::Int32u, WhilePrinting, "TotalPageCount"},
    {FieldType::String, BeforeReading, "ReportTitle"},
    {FieldType::String, BeforeReading, "ReportComments"},
    {FieldType::String, BeforeReading, "RecordSelection"},
    {FieldType::String, BeforeReading, "GroupSelection"},
    {FieldType::String, BeforeReading, "Filename"},
    {FieldType::String, BeforeReading, "FileAuthor"},
    {FieldType::Date,   BeforeReading, "FileCreationDate"},
    {FieldType::String, WhilePrinting, "PageNofM"},
};
// clang-format on
static_assert(std::size(kSpecialVars) == enumSize<VRSpecialVarType>());
// Answers for a type outside the table, so that an unknown number gives a string without level or
// keyword and not a read past the end.
constexpr SpecialVarRow kUnknownSpecialVar{FieldType::String, None, ""};

bool isKnown(VRSpecialVarType type) {
  return type >= 0 && type < kSpecialVarTypes;
}

const SpecialVarRow& rowOf(VRSpecialVarType type) {
  return isKnown(type) ? kSpecialVars[type] : kUnknownSpecialVar;
}

// By GroupOwner. Groups of details have no name of this form.
constexpr std::string_view kOwnerNames[] = {"Group", "Column", "Row"};
// Holds as long as the owners with a name come before DetailValueGrid, which lets the owner's
// number serve as index. GetFormulaName gives an empty name from there on.
static_assert(std::size(kOwnerNames) == size_t(GroupOwner::DetailValueGrid));

// Atomic, so that expressions made at the same time on several threads get different serials. The
// first gets 1, since the constructor increments before it reads.
std::atomic<uint32_t> lastSerial{0};  // of an SQL expression

}  // namespace

// ---- Special fields

RDSpecialVarFieldDefinition::RDSpecialVarFieldDefinition(RDFieldManagerBase* owner, VRSpecialVarType type)
    : RDFieldDefinition(owner), specialType_(type) {
  takeValueType();
}

RDSpecialVarFieldDefinition::~RDSpecialVarFieldDefinition() {
  beginEnding();
  NotifyDependents(HintDeleted);  // while they can still ask which one it is
}

void RDSpecialVarFieldDefinition::takeValueType() {
  // The type and length follow from specialType_, so this has to run again whenever that is set,
  // as after reading. A text has no fixed size and gets the length for any text.
  const FieldType type = rowOf(specialType_).type;
  SetTypeAndLength(type, type == FieldType::String ? kFLAnyTextLength : FixedSizeOf(type));
}

EvaluationLevel RDSpecialVarFieldDefinition::GetEvaluationLevel() const {
  return rowOf(specialType_).level;
}

bool RDSpecialVarFieldDefinition::IsEqual(const QMObject* other) const {
  auto* special = dynamic_cast<const RDSpecialVarFieldDefinition*>(other);
  return special && special->specialType_ == specialType_;
}

std::vector<FieldReference> RDSpecialVarFieldDefinition::countParts(CountedAs as) const {
  std::vector<FieldReference> parts;
  // "Page N of M" rests on the page number and the total page count, so whoever needs it needs
  // those two as well. Other types have no parts, and without an owner there is nobody to ask for
  // them. A part that cannot be had is reported and left out, while the other one still counts.
  if (specialType_ != vrSVTPageNofM || !GetOwner()) return parts;
  for (VRSpecialVarType type : {vrSVTPageNumber, vrSVTTotalPageCount}) {
    RDSpecialVarFieldDefinition* part = nullptr;
    if (auto e = GetOwner()->GetSpecialVarField(type, part))
      reportError(e);
    else
      parts.emplace_back(nullptr, part, as);
  }
  return parts;
}

void RDSpecialVarFieldDefinition::AddUse() {
  RDFieldDefinition::AddUse();
  // Only the first use counts the parts: three uses of this field are one use of each part. The
  // base class must have counted already, or the number here would be 0.
  if (GetUseCount() == 1) usedParts_ = countParts(CountedAs::Use);
}

void RDSpecialVarFieldDefinition::ReleaseUse() {
  RDFieldDefinition::ReleaseUse();
  // Dropping the references gives back the uses that countParts took, once for each part.
  if (GetUseCount() == 0) usedParts_.clear();
}

void RDSpecialVarFieldDefinition::AddHold() {
  RDFieldDefinition::AddHold();
  // Holds are kept apart from uses, so that the end of the last hold leaves the parts in use if
  // the field is.
  if (GetHoldCount() == 1) heldParts_ = countParts(CountedAs::Hold);
}

void RDSpecialVarFieldDefinition::ReleaseHold() {
  RDFieldDefinition::ReleaseHold();
  if (GetHoldCount() == 0) heldParts_.clear();
}

std::string RDSpecialVarFieldDefinition::GetFormulaName() const {
  // The texts lie in the resources in the order of VRSpecialVarType, so a new type needs its text
  // at the matching place.
  return isKnown(specialType_) ? resourceText(textId::specialFields + specialType_) : std::string();
}

std::string RDSpecialVarFieldDefinition::GetFormulaReference() const {
  return std::string(rowOf(specialType_).keyword);
}

ErrorCode RDSpecialVarFieldDefinition::transferType(FieldSink& sink) {
  // Serves both directions. After reading, the value type and length still belong to the former
  // special type until takeValueType runs; after writing, that call only sets them again.
  if (auto e = TransferValue(sink, specialType_, As::Compact)) return e;
  takeValueType();
  return 0;
}

ErrorCode RDSpecialVarFieldDefinition::transferRecord(FieldRecordSink& sink) {
  return sink.Record(kSpecialVarTag, 2, [&] {
    if (auto e = RDFieldDefinition::transferRecord(sink)) return e;
    return transferType(sink);
  });
}

ErrorCode RDSpecialVarFieldDefinition::describeKind(QMTSLVStream& stream, uint8_t&) const {
  return stream.WriteBool(specialType_);
}

ErrorCode RDSpecialVarFieldDefinition::WriteEmbeddedDescription(QMArchive& archive) const {
  if (auto e = RDFieldDefinition::WriteEmbeddedDescription(archive)) return e;
  return archive.WriteBool(specialType_);
}

ErrorCode RDSpecialVarFieldDefinition::SerializeEx(QMArchive& archive) {
  if (auto e = RDFieldDefinition::SerializeEx(archive)) return e;
  if (auto e = archive.ReadVersion({kFieldArchiveVersion})) return e;
  FieldSink sink(archive);
  return transferType(sink);
}

// ---- Group names

RDGroupNameFieldDefinition::RDGroupNameFieldDefinition(RDFieldManagerBase* owner, GroupOwner kind,
                                                       uint16_t number)
    : RDFieldDefinition(owner), groupKind_(kind), groupNumber_(number) {}

// Looks the group up on each call and keeps no pointer, so a deleted group gives null and not a
// dangling address. Callers have to test for it.
const RDGroupOptions* RDGroupNameFieldDefinition::FindGroup() const {
  const RDReportDefinition* report = GetReportDefinition();
  if (!report) return nullptr;
  if (groupKind_ == GroupOwner::Report) {
    const RDGroupAreaPair* pair = report->GetGroupAreaPair(groupNumber_);
    return pair ? &pair->GetGroupOptions() : nullptr;
  }
  if (groupKind_ != GroupOwner::Column && groupKind_ != GroupOwner::Row) return nullptr;
  // For a cross-tab the number holds two: the high byte tells the cross-tab, the low byte the
  // group in it. The number 0x0203 asks for cross-tab 2 and there for group 3.
  auto* crossTab = dynamic_cast<CrossTabContents*>(FindCrossTab(*report, uint8_t(groupNumber_ >> 8)));
  return crossTab ? crossTab->FindGroup(groupKind_, uint8_t(groupNumber_)) : nullptr;
}

// No group is formed on a group's name; in a damaged file that would be a circle.
RDFieldDefinition* RDGroupNameFieldDefinition::GetConditionField() const {
  const RDGroupOptions* group = FindGroup();
  RDFieldDefinition* field = group ? group->GetConditionField() : nullptr;
  return field && !field->IsGroupNameField() ? field : nullptr;
}

FieldType RDGroupNameFieldDefinition::GetValueType() const {
  // A group's name has the type of the field that the group is formed on. Without such a field the
  // type kept by the base class is given.
  const RDFieldDefinition* field = GetConditionField();
  return field ? field->GetValueType() : RDFieldDefinition::GetValueType();
}

bool RDGroupNameFieldDefinition::IsEqual(const QMObject* other) const {
  auto* name = dynamic_cast<const RDGroupNameFieldDefinition*>(other);
  return name && name->groupKind_ == groupKind_ && name->groupNumber_ == groupNumber_;
}

bool RDGroupNameFieldDefinition::DependsOnFormula(FLFormula& formula) const {
  return GetConditionField() == &formula.GetField();
}

void RDGroupNameFieldDefinition::ReleaseUse() {
  RDFieldDefinition::ReleaseUse();
  // Leaving the owner may end this object, so nothing may touch it after that call.
  if (!IsUsedOrHeld()) removeFromOwner();
}

void RDGroupNameFieldDefinition::ReleaseHold() {
  RDFieldDefinition::ReleaseHold();
  // The same test as in ReleaseUse: whichever of the two counts reaches zero last removes the
  // field.
  if (!IsUsedOrHeld()) removeFromOwner();
}

std::string RDGroupNameFieldDefinition::GetFormulaName() const {
  if (size_t(groupKind_) >= std::size(kOwnerNames)) return {};
  // Groups count from 0 inside and from 1 in the name, so group 0 of the report is "Group #1
  // Name".
  return std::string(kOwnerNames[size_t(groupKind_)]) + " #" + std::to_string(groupNumber_ + 1) + " Name";
}

std::string RDGroupNameFieldDefinition::GetFormulaReference() const {
  if (groupKind_ != GroupOwner::Report) return {};
  const RDGroupOptions* group = FindGroup();  // A group that is gone gives "GroupName ()".
  const std::string arguments = group ? groupArguments(*group) : std::string();
  // A group that exists but has no arguments cannot be named in a formula, and gives an empty
  // text. It is told apart in this way from a group that is gone.
  return group && arguments.empty() ? arguments : "GroupName (" + arguments + ')';
}

FieldType RDGroupNameFieldDefinition::GetNameAndValueType(std::string& name) const {
  name = GetFormulaName();
  if (const RDFieldDefinition* field = GetConditionField()) name += ": " + field->GetDescriptiveName();
  return GetValueType();
}

void RDGroupNameFieldDefinition::EnumerateFields(FieldCollector& fields, FieldWalk walk) {
  RDFieldDefinition::EnumerateFields(fields, walk);
  if (fields.Enter(this, walk)) attached_.EnumerateFields(fields, walk);
}

ErrorCode RDGroupNameFieldDefinition::transferGroup(FieldSink& sink) {
  // The order of the steps is the order in the stored record, and describeKind writes the same
  // three values in that order.
  static constexpr Step<RDGroupNameFieldDefinition> kSteps[] = {
      field<&RDGroupNameFieldDefinition::groupKind_>(As::Compact),
      field<&RDGroupNameFieldDefinition::groupNumber_>(As::Word),
      field<&RDGroupNameFieldDefinition::storedText>(As::Text),
  };
  return TransferFields(sink, *this, kSteps);
}

ErrorCode RDGroupNameFieldDefinition::transferRecord(FieldRecordSink& sink) {
  return sink.Record(kGroupNameTag, 2, [&] {
    if (auto e = RDFieldDefinition::transferRecord(sink)) return e;
    return transferGroup(sink);
  });
}

ErrorCode RDGroupNameFieldDefinition::describeKind(QMTSLVStream& stream, uint8_t&) const {
  if (auto e = stream.WriteBool(int(groupKind_))) return e;
  if (auto e = stream.WriteCompactWord(groupNumber_)) return e;
  return stream.WriteStringInCharset(storedText);
}

ErrorCode RDGroupNameFieldDefinition::WriteEmbeddedDescription(QMArchive& archive) const {
  if (auto e = RDFieldDefinition::WriteEmbeddedDescription(archive)) return e;
  if (auto e = archive.WriteBool(int(groupKind_))) return e;
  return archive.WriteWord(groupNumber_);
}

ErrorCode RDGroupNameFieldDefinition::SerializeEx(QMArchive& archive) {
  if (auto e = RDFieldDefinition::SerializeEx(archive)) return e;
  if (auto e = archive.ReadVersion({kFieldArchiveVersion})) return e;
  FieldSink sink(archive);
  return transferGroup(sink);
}

// A group on a field that is evaluated while printing comes only from a damaged file, and may be a circle.
std::string groupArguments(const RDGroupOptions& group) {
  const RDFieldDefinition* field = group.GetConditionField();
  if (!field || field->IsSummaryField() || field->IsGroupNameField()) return {};
  const std::string reference = field->GetFormulaReference();
  const std::string condition = GetGroupConditionName(field->GetValueType(), group.GetCondition());
  // A reference {T.D} with a condition called monthly gives {T.D}, "monthly". Without a name for
  // the condition the reference stands alone, and without a reference the result is empty.
  return reference.empty() || condition.empty() ? reference : reference + ", \"" + condition + '"';
}

// ---- SQL expressions

RDSQLExpressionFieldDefinition::RDSQLExpressionFieldDefinition(RDFieldManagerBase* owner, std::string name)
    : RDFieldDefinition(owner), serial_(++lastSerial) {
  setFirstName(std::move(name));
}

RDSQLExpressionFieldDefinition::~RDSQLExpressionFieldDefinition() {
  beginEnding();
  // Lets go of the columns while this object is still whole.
  named_.Clear();
}

void RDSQLExpressionFieldDefinition::SetExpressionText(std::string text) {
  if (text == text_) return;
  // The dependents get the address of the old text, so it has to live until they have all been
  // told. The pointer is good only during that call.
  const std::string before = std::exchange(text_, std::move(text));
  // The new text is not checked here. Until Check accepts it the expression counts as not valid,
  // also for the dependents that are told next.
  valid_ = false;
  NotifyDependents(HintTextChanged, reinterpret_cast<intptr_t>(&before));
}

void RDSQLExpressionFieldDefinition::SetValueType(FieldType type) {
  // Taken before the change, because the dependents are told of it by comparison with the former
  // type.
  const FieldType before = GetValueType();
  SetTypeAndLength(type, uint16_t(GetLength()));
  announceValueType(before);
}

void RDSQLExpressionFieldDefinition::SetLength(uint16_t length) {
  const uint32_t before = GetLength();
  SetTypeAndLength(GetValueType(), length);
  NotifyTypeChange(GetValueType(), before);
}

ErrorCode RDSQLExpressionFieldDefinition::Check() {
  // An answer of 0 does not mean that the expression is valid; valid_ tells that. The answer is
  // also 0 while the owner is busy, when the builder postpones the check, and for an accepted
  // expression that nobody uses.
  if (ownerIsBusy()) return 0;
  RDFieldManager* manager = GetFieldManager();
  RDReportDefinition* report = GetReportDefinition();
  if (!manager || !report) return QMSetError(error::notSupported);
  // Cleared before the steps that can fail or be postponed, so that an earlier success does not
  // outlive them.
  valid_ = false;
  // The one way out for refusals. A cause is asked for its message, a text that the builder
  // refuses comes with its place and reason, and if there is no reason the expression's own text
  // is given.
  auto refuse = [&](ErrorCode cause, uint32_t place = SQLExpressionErrorInfo::kNoPlace,
                    std::string reason = {}) {
    if (cause) static_cast<void>(QMMakeCurrentError(cause).GetDescribedMessage(reason));
    if (reason.ends_with('.')) reason.pop_back();
    return RaiseSQLExpressionError(error::sqlExpressionNotCompiled, serial_, place, place,
                                   QMMakeCurrentError(cause), reason.empty() ? text_ : reason);
  };

  SQLExpressionResult built;
  const ErrorCode failure = report->GetSQLExpressionTextBuilder().Build(text_, built);
  // Tested before the failure, since a postponed check is no error. The expression stays not
  // valid, so a later first use tries again.
  if (built.isPostponed) return 0;
  if (failure) return refuse(failure);
  if (!built.accepted) return refuse(0, built.understood, std::move(built.refusal));
  SetValueType(built.type);
  SetLength(built.length);
  std::vector<RDFieldDefinition*> fields;
  for (const std::string& name : built.fieldNames) {
    RDDatabaseFieldDefinition* field = nullptr;
    // A name that finds no column is refused even if the search itself did not fail; the cause is
    // then 0.
    if (auto e = manager->FindDatabaseFieldByName(name, field); e || !field) return refuse(e);
    fields.push_back(field);
  }
  valid_ = IsUsed();  // Without a use it counts no columns, so its first use checks it again.
  // The columns count as used only while the expression is, and ReleaseUse drops them with its
  // last use.
  if (valid_) named_.Set(fields, CountedAs::Use);
  return 0;
}

std::vector<RDFieldDefinition*> RDSQLExpressionFieldDefinition::GetReferencedFields() const {
  return named_.Get();
}

bool RDSQLExpressionFieldDefinition::DropReferencedFields() {
  // Asked before the list is cleared. The expression must not stay valid without its columns:
  // AddUse would then skip the check that counts them again.
  const bool hadSome = !named_.Get().empty();
  valid_ = false;
  named_.Clear();
  return hadSome;
}

void RDSQLExpressionFieldDefinition::AddUse() {
  // The base class counts first, because Check accepts an expression as valid only if it is in
  // use. An error of the check is dropped here, and the expression then stays not valid.
  RDFieldDefinition::AddUse();
  // An expression that was stored as valid keeps its type, which the saved records have.
  if (GetUseCount() == 1 && !valid_) static_cast<void>(Check());
}

void RDSQLExpressionFieldDefinition::ReleaseUse() {
  RDFieldDefinition::ReleaseUse();
  if (!IsUsed()) DropReferencedFields();
}

void RDSQLExpressionFieldDefinition::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (!named_.Contains(source)) return;
  changed = true;
  valid_ = false;
  // A deleted column is only taken out of the list. For other changes the expression is checked
  // again at once, but while the owner is busy Check would return without doing anything, so the
  // dependents are told that the expression is stale.
  if (hint == HintDeleted)
    named_.Remove(source);
  else if (ownerIsBusy())
    NotifyDependents(HintStale);
  else
    static_cast<void>(Check());
}

ErrorCode RDSQLExpressionFieldDefinition::transferRecord(FieldRecordSink& sink) {
  return sink.Record(kSQLExpressionTag, 4, [&] {
    if (auto e = RDFieldDefinition::transferRecord(sink)) return e;
    if (auto e = sink.Text(text_)) return e;
    // Stored together with the columns, so that an expression read as valid needs no check at its
    // first use.
    if (auto e = TransferValue(sink, valid_, As::Short)) return e;
    return sink.References(named_.Get());
  });
}

// The fields are used at once: an expression that was stored as valid is not checked again.
ErrorCode RDSQLExpressionFieldDefinition::ResolveFieldReferences(
    std::span<const DeferredFieldReference> stored) {
  std::vector<RDFieldDefinition*> fields;
  if (auto e = findStoredFields(stored, fields)) return e;
  // The whole list is tested before it is taken. One missing field, or one that is no database
  // field, refuses it all, and named_ stays as it was.
  for (const RDFieldDefinition* field : fields)
    if (!field || !field->IsDatabaseField()) return QMSetError(error::unsupportedVersion);
  named_.Set(fields, CountedAs::Use);
  return 0;
}

ErrorCode RDSQLExpressionFieldDefinition::WriteEmbeddedDescription(QMArchive& archive) const {
  if (auto e = RDFieldDefinition::WriteEmbeddedDescription(archive)) return e;
  if (auto e = archive.WriteString(GetName())) return e;
  return archive.WriteString(text_);
}

}  // namespace vr
