/*
 * Keeps how a group is formed, ordered and named, and keeps two derived fields in step with that:
 * the name field and the formula that orders the groups. Setters that affect the order end in
 * Refresh, which builds the formula's text anew and compiles it only if it differs. Both fields
 * are looked up or created only for live options, those that are attached and have a report and,
 * in a report's group, the group itself. Copies that are not attached share the references but
 * send no notices. Changes from outside arrive in OnDependencyChanged.
 */
#include "report/objects/group_options.h"

#include "framework/app/message.h"
#include "framework/base/text.h"
#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/whole_numbers.h"
#include "report/objects/formatted_fields.h"
#include "text_ids.h"

namespace vr {
namespace {

// The place of a name in these tables is the number of its condition, so an entry put in between
// would renumber those after it.
constexpr std::string_view kBooleanConditions[] = {"",         "change to Yes", "change to No", "every Yes",
                                                   "every No", "next is Yes",   "next is No"};
constexpr size_t kDateConditions = 8;
constexpr std::string_view kPeriods[] = {"daily",     "weekly",    "biweekly",     "semimonthly",
                                         "monthly",   "quarterly", "semiannually", "annually",
                                         "by second", "by minute", "by hour",      "by AMPM"};

// A DateTime has all twelve periods, a Date the first eight, and a Time the last four, counted
// from 0 again. So "by hour" is 2 for a Time but 10 for a DateTime, and a number means nothing
// without its type.
std::span<const std::string_view> conditionsOf(FieldType type) {
  switch (type) {
    case FieldType::Boolean: return kBooleanConditions;
    case FieldType::Date: return std::span(kPeriods).first(kDateConditions);
    case FieldType::Time: return std::span(kPeriods).subspan(kDateConditions);
    case FieldType::DateTime: return kPeriods;
    default: return {};
  }
}

std::string orOthers(std::string name) {
  return name.empty() ? resourceText(textId::otherGroups) : name;
}

// Numbers count from 0 and names from 1: row 0 has "Row #1 Order". Refresh finds formulas again by
// this name.
std::string orderFormulaName(GroupOwner owner, uint16_t number) {
  const char* kind = owner == GroupOwner::Column            ? "Column"
                     : owner == GroupOwner::Row             ? "Row"
                     : owner == GroupOwner::DetailValueGrid ? "Detail Value Grid"
                                                            : "Group";
  // The inner parentheses make a string first; without them two character pointers would be added,
  // which does not compile.
  return kind + (" #" + std::to_string(number + 1)) + " Order";
}

// An order over a faulty formula does not compile either. It follows the field all the same, so that it
// compiles together with it, and is stored like one that the fault has met later.
void followFaultyField(RDFormulaFieldDefinition& order, RDFieldDefinition* field) {
  const auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(field);
  if (!formula || formula->IsCompiled()) return;
  const FLProperties& last = formula->GetProperties();
  // Gives the order the result it would have, a number, with the properties last known of the
  // faulty formula and that formula as its one field. The stale mark has to come after this, as it
  // applies to the result just set.
  order.SetCompiled({.type = FieldType::Number,
                     .length = FixedSizeOf(FieldType::Number),
                     .properties = {.UsesRecordData = last.UsesRecordData,
                                    .UsesSummaries = last.UsesSummaries,
                                    .UsesRunningTotals = last.UsesRunningTotals,
                                    .NeedsPrintTime = last.NeedsPrintTime,
                                    .UsesAlerts = last.UsesAlerts,
                                    .UsesTotalPageCount = last.UsesTotalPageCount},
                     .fields = {field}});
  order.MarkStale();
}

// Ends in an open "else", so that clauses can be chained. The caller must append a last value.
std::string clause(std::string_view condition, const std::string& result) {
  return "if " + std::string(condition) + "\r\nthen " + result + "\r\nelse ";
}

}  // namespace

std::string GetGroupConditionName(FieldType type, int32_t condition) {
  const auto names = conditionsOf(type);
  // A negative condition turns into a huge size_t, so one comparison covers both ends. What is out
  // of range has an empty name.
  return std::string(size_t(condition) < names.size() ? names[condition] : "");
}

// Upper and lower case are the same: "Monthly" gives 4 for a Date and nothing for a Time. An empty
// name is condition 0 for every type, also for those without conditions.
std::optional<int32_t> LookupGroupConditionName(std::string_view name, FieldType type) {
  if (name.empty()) return 0;
  const auto names = conditionsOf(type);
  const std::string wanted = lowerText(name);
  for (size_t i = 0; i < names.size(); ++i)
    if (lowerText(names[i]) == wanted) return int32_t(i);
  return {};
}

// topNOthersName_ is copied from othersName_, so it must stay declared after it in the class.
RDGroupOptions::RDGroupOptions(RDFieldDefinition* field, int32_t condition, VRSortDirection direction,
                               CountedAs as)
    : countedAs_(as),
      condition_(condition),
      direction_(direction),
      othersName_(orOthers({})),
      topNOthersName_(othersName_) {
  conditionField_.Set(field);
}

RDGroupOptions::RDGroupOptions(const RDGroupOptions& other) : RDGroupOptions(other, CountedAs::Use) {}

// countedAs_ is set before the assignment, which reads it to decide how the fields of the tree are
// counted.
RDGroupOptions::RDGroupOptions(const RDGroupOptions& other, CountedAs as) : countedAs_(as) {
  *this = other;
}

// Copies, such as those of the last run, let go of the formula that orders a grid's groups. A report's group
// tells them before it ends.
RDGroupOptions::~RDGroupOptions() {
  if (ownerKind_ != GroupOwner::Report) SetSpecifiedOrderFormula(nullptr);
  // The group keeps a list of its dependents and would otherwise notify an object that has gone.
  follow(nullptr);
}

// Options that are attached stay those of their own group, with its name field and its order formula.
RDGroupOptions& RDGroupOptions::operator=(const RDGroupOptions& other) {
  if (this == &other) return *this;
  if (!attached_) {
    ownerKind_ = other.ownerKind_;
    number_ = other.number_;
    report_ = other.report_;
    follow(other.linkedGroup_);
    nameField_.Set(other.nameField_.get());
    orderFormula_.Set(other.orderFormula_.get());
  }
  // These two tell those who show the name field about a new type or period. The assignment does
  // not call Refresh itself, so the text of an attached group's order formula waits for the next
  // call.
  replaceConditionField(other.GetConditionField());
  replaceCondition(other.condition_);
  // Has to be noted before the direction is overwritten; the comparison at the end needs both
  // states.
  const bool hadNames = direction_ == vrSpecifiedOrder;
  direction_ = other.direction_;
  specified_ = other.specified_;
  othersName_ = other.othersName_;
  topOrBottomN_ = other.topOrBottomN_;
  discardOthers_ = other.discardOthers_;
  topNOthersName_ = other.topNOthersName_;
  rankingSummary = other.rankingSummary;
  nameFormula_.Set(other.nameFormula_.get());
  groupNameSource = other.groupNameSource;
  hierarchical = other.hierarchical;
  // A program may turn the tree off, and on again later. Until then nothing reads its fields, which could
  // keep records apart that look alike.
  const CountedAs ids = hierarchical || countedAs_ != CountedAs::Use ? countedAs_ : CountedAs::Hold;
  instanceId_ = FieldReference(this, other.GetInstanceIdField(), ids);
  parentId_ = FieldReference(this, other.GetParentIdField(), ids);
  groupFlags = other.groupFlags;
  // Formulas in a grid get texts from groups in specified order, else values. They compile again.
  if (hadNames != (direction_ == vrSpecifiedOrder) && attached_ && nameField_)
    nameField_->NotifyDependents(HintValueLengthChanged, nameField_->GetLength());
  return *this;
}

// ---- Whose they are

void RDGroupOptions::Attach(GroupOwner owner, uint16_t number, RDReportDefinition* report, bool attached) {
  // Owner, number and report must be in place before SetAttached, which looks up the name field
  // and builds the order formula from them.
  ownerKind_ = owner;
  number_ = number;
  report_ = report;
  SetAttached(attached);
}

void RDGroupOptions::SetAttached(bool attached) {
  attached_ = attached;
  findNameField();
  Refresh();
}

void RDGroupOptions::follow(RDGroupAreaPair* group) {
  if (linkedGroup_) linkedGroup_->RemoveDependent(this);
  linkedGroup_ = group;
  if (linkedGroup_) linkedGroup_->AddDependent(this);
}

void RDGroupOptions::SetLinkedOwner(RDGroupAreaPair* group) {
  // The group is followed first because isLive, which Attach reaches, asks for it. Without a
  // group, a report's options give up their fields, while those of a grid keep theirs.
  follow(group);
  if (group) {
    Attach(GroupOwner::Report, group->GetIdentifier().groupNumber, group->GetReportDefinition(), attached_);
  } else if (ownerKind_ == GroupOwner::Report) {
    dropOwnFields();
  }
}

void RDGroupOptions::dropOwnFields() {
  // With the name field gone first, replaceOwnField has no name field left to inform about the two
  // formulas.
  SetGroupNameField(nullptr);
  SetSpecifiedOrderFormula(nullptr);
  SetGroupNameFormula(nullptr);
}

// More than a question: for a report's group it also fetches the current number, since groups can
// change places. The callers use number_ right after it. Options of a grid need only a report and
// to be attached.
bool RDGroupOptions::isLive() {
  if (!attached_ || !report_) return false;
  if (ownerKind_ != GroupOwner::Report) return true;
  if (linkedGroup_) number_ = linkedGroup_->GetIdentifier().groupNumber;
  return linkedGroup_ != nullptr;
}

void RDGroupOptions::findNameField() {
  if (!isLive()) return;
  RDGroupNameFieldDefinition* field = nameField_.get();
  // A name field that is already there is pointed at the current place, so its users keep it. Only
  // without one is the manager asked.
  if (field)
    field->SetGroup(ownerKind_, number_);
  else if (auto e = report_->GetFieldManager().GetGroupNameField(ownerKind_, number_, field))
    return report_->ReportError(e);
  // Also needed if the field is the same, because it passes the naming formula on to it.
  SetGroupNameField(field);
}

void RDGroupOptions::Refresh() {
  if (!isLive()) return;
  const std::string name = orderFormulaName(ownerKind_, number_);
  if (!orderFormula_) {
    // While groups change places, another one may still have this name; so may a formula of the user's.
    RDFieldManager& fields = report_->GetFieldManager();
    RDFormulaFieldDefinition* formula = fields.FindFormulaFieldByName(name);
    // An existing formula is taken over only if it is an anonymous number that nobody uses. In any
    // other case a new one is added.
    if (!formula || formula->GetFormulaKind() != FLFormulaKind::AnonymousNumber || formula->IsUsed())
      if (auto e = fields.AddFormulaField(name, {FLFormulaKind::AnonymousNumber}, formula))
        return report_->ReportError(e);
    orderFormula_.Set(formula);
  }
  // A group that moves keeps its formula under a new name: "Group #1 Order" becomes "Group #2
  // Order" when the number goes from 0 to 1.
  if (orderFormula_->GetName() != name) orderFormula_->SetName(name);
  // While a report is loaded, a total has no name before its group is there. The stored text has it.
  if (conditionField_ && conditionField_->GetFormulaReference().empty()) return;
  std::string text = orderFormulaText();
  // Most calls may end here. An unchanged text must neither be compiled again nor make its users
  // stale.
  if (text == orderFormula_->GetFormulaText()) return;
  orderFormula_->SetFormulaTextAndSyntax(std::move(text), FLSyntax::Vantrel);
  // A formula that fails stays stale, and says why when the report runs.
  if (orderFormula_->Compile()) followFaultyField(*orderFormula_, conditionField_.get());
  orderFormula_->NotifyDependents(HintStale);
}

// Named groups get the keys from -(n + 1) to -2; everything else the number of the others mode.
std::string RDGroupOptions::orderFormulaText() const {
  const std::string others =
      std::to_string(int32_t(specified_ ? specified_->othersMode : OthersMode::OwnGroups));
  if (!conditionField_) return others;
  // The test for null comes first, so a null value gets the others' number before any range is
  // tried. With two ranges the text reads: if null then others, else if the first then -3, else if
  // the second then -2, else others. Where ranges overlap, the earlier one wins.
  std::string text = clause("IsNull (" + conditionField_->GetFormulaReference() + ")", others);
  if (specified_) {
    // The size is converted before the minus sign, since an unsigned value would wrap. Two ranges
    // start at -3.
    auto key = -int64_t(specified_->ranges.size()) - 1;
    for (const RDValueRange& range : specified_->ranges)
      text += clause(range.condition, std::to_string(key++));
  }
  return text + others;
}

// ---- Forming and ordering

void RDGroupOptions::replaceConditionField(RDFieldDefinition* field) {
  // Only an exchange of one field for another is announced here, not the first field or its
  // removal. The old types are read before Set, while the old field is still referenced.
  const bool replaced = field && conditionField_ && field != conditionField_.get();
  const FieldType typeBefore = replaced ? conditionField_->GetValueType() : FieldType::Unknown;
  const FieldType formatBefore = replaced ? formatTypeOf(*conditionField_) : FieldType::Unknown;
  conditionField_.Set(field);
  if (!replaced || !attached_ || !nameField_) return;
  if (typeBefore != field->GetValueType())
    nameField_->NotifyDependents(HintValueTypeChanged, intptr_t(typeBefore));
  else
    FitFormatsOf(*nameField_, formatBefore);
  nameField_->NotifyDependents(HintNameChanged);
}

void RDGroupOptions::SetConditionField(RDFieldDefinition* field) {
  // The tree ends with a change of field; setting the same field again keeps it.
  if (field != conditionField_.get()) hierarchical = false;
  replaceConditionField(field);
  Refresh();
}

// A name of another period shows other parts of its date.
void RDGroupOptions::replaceCondition(int32_t condition) {
  // The new condition is stored in any case. The rest is for those who show the name, and is
  // skipped if nothing has changed.
  if (std::exchange(condition_, condition) == condition || !attached_ || !nameField_) return;
  const FieldType type = nameField_->GetValueType();
  // Sent with the type that the name still has. An unchanged type is how KeepsFormatInNewPeriod
  // recognises that only the period is new.
  if (IsMomentType(type)) nameField_->NotifyDependents(HintValueTypeChanged, intptr_t(type));
}

void RDGroupOptions::SetCondition(int32_t condition) {
  replaceCondition(condition);
  Refresh();
}

bool RDGroupOptions::NeedsOriginalOrder() const {
  return conditionField_ && ConditionNeedsOriginalOrder(conditionField_->GetValueType(), condition_);
}

void RDGroupOptions::normaliseCondition() {
  const FieldType type = conditionField_ ? conditionField_->GetValueType() : FieldType::Unknown;
  // A type without named conditions has an empty list, so every condition becomes 0. So does one
  // that needs the original order when the groups are sorted otherwise.
  if (size_t(condition_) >= conditionsOf(type).size() ||
      (NeedsOriginalOrder() && direction_ != vrOriginalOrder))
    condition_ = 0;
}

// Leaving the specified order discards the named groups and the name of the others. Both ways end
// in Refresh, the second through SetSpecifiedGroups.
void RDGroupOptions::SetSortDirection(VRSortDirection direction) {
  direction_ = direction;
  if (direction == vrSpecifiedOrder)
    Refresh();
  else
    SetSpecifiedGroups(nullptr);
}

void RDGroupOptions::SetSpecifiedGroups(const RDValueRangeList* groups) {
  // An empty list counts as none. The direction stays as it is, so a specified order can be left
  // without groups; CheckSpecifiedOrder reports that.
  if (groups && !groups->ranges.empty()) {
    specified_ = *groups;
  } else {
    specified_.reset();
    SetSpecifiedOthersName({});
  }
  Refresh();
}

void RDGroupOptions::SetSpecifiedOthersName(std::string name) {
  othersName_ = orOthers(std::move(name));
}

void RDGroupOptions::SetTopOrBottomN(uint16_t groups, bool discardOthers) {
  topOrBottomN_ = groups;
  discardOthers_ = discardOthers;
  // Zero turns the limit off, and the name of the others goes back to the default.
  if (!groups) SetTopNOthersName({});
}

void RDGroupOptions::SetTopNOthersName(std::string name) {
  topNOthersName_ = orOthers(std::move(name));
}

// Despite its name it tells that the others are discarded.
bool RDGroupOptions::IsSpecifiedOrderWithOthersKept() const {
  return direction_ == vrSpecifiedOrder && specified_ && specified_->othersMode == OthersMode::Discarded;
}

bool RDGroupOptions::IsSpecifiedOrderWithOthersGrouped() const {
  // Without specified groups the others count as groups of their own, the same default as in
  // orderFormulaText.
  return direction_ == vrSpecifiedOrder && (!specified_ || specified_->othersMode == OthersMode::OwnGroups);
}

// A cross-tab in specified order needs the formulas that order the report's groups too.
bool RDGroupOptions::HasCustomGroupOrder() const {
  // A limit counts only if the others are kept, since they then form a group of their own.
  return direction_ == vrSpecifiedOrder || (topOrBottomN_ && !discardOthers_) ||
         (orderFormula_ && report_ && HasCrossTabWithData(*report_));
}

// At most one flag is set. In specified order it is the third, unless the others form their own
// groups; a limit that keeps the others sets none. Otherwise a String sets the first and anything
// else, also a missing field, the second.
RDGroupOptions::DerivedFlags RDGroupOptions::GetDerivedFlags() const {
  if (direction_ == vrSpecifiedOrder) return {.third = !IsSpecifiedOrderWithOthersGrouped()};
  if (topOrBottomN_ && !discardOthers_) return {};
  const bool text = conditionField_ && conditionField_->GetValueType() == FieldType::String;
  return {.first = text, .second = !text};
}

ErrorCode RDGroupOptions::CheckSpecifiedOrder() const {
  if (direction_ != vrSpecifiedOrder || specified_) return 0;
  return QMSetError(error::noSpecifiedGroup, 0, nameField_ ? nameField_->GetFormulaName() : "");
}

// Builds a formula that is true for records in one of the named groups: each range adds "then
// TRUE", and the end is FALSE. Without ranges it is just FALSE. Null means that there is no report
// or that the error has been reported.
RDFormulaFieldDefinition* RDGroupOptions::CreateNamedGroupSelection() {
  RDFormulaFieldDefinition* formula = nullptr;
  if (!report_) return nullptr;
  if (auto e = report_->GetFieldManager().AddFormulaField({}, {FLFormulaKind::GroupSelection}, formula)) {
    report_->ReportError(e);
    return nullptr;
  }
  std::string text;
  if (conditionField_ && specified_)
    for (const RDValueRange& range : specified_->ranges) text += clause(range.condition, "TRUE");
  formula->SetFormulaTextAndSyntax(text + "FALSE", FLSyntax::Vantrel);
  return formula;
}

// ---- The fields

RDFormulaFieldDefinition* RDGroupOptions::GetSpecifiedOrderFormula() const {
  return orderFormula_.get();
}
RDGroupNameFieldDefinition* RDGroupOptions::GetGroupNameField() const {
  return nameField_.get();
}
RDFormulaFieldDefinition* RDGroupOptions::GetGroupNameFormula() const {
  return nameFormula_.get();
}

// What a live group gives up is gone for all who show it.
void RDGroupOptions::replaceOwnField(FieldReference& own, RDFieldDefinition* field) {
  // The notice goes out before the reference is changed, while the field can still be reached. An
  // exchange for another field is not announced as a deletion.
  if (attached_ && own && !field) own->NotifyDependents(HintDeleted);
  own.Set(field);
  // Tested after Set, because `own` may be the name field itself: a new one learns the naming
  // formula here, and a removed one is not called.
  if (nameField_ && attached_) nameField_->SetAttachedField(nameFormula_.get());
}

void RDGroupOptions::SetGroupNameField(RDGroupNameFieldDefinition* field) {
  replaceOwnField(nameField_, field);
}
void RDGroupOptions::SetSpecifiedOrderFormula(RDFormulaFieldDefinition* formula) {
  replaceOwnField(orderFormula_, formula);
}
void RDGroupOptions::SetGroupNameFormula(RDFormulaFieldDefinition* formula) {
  replaceOwnField(nameFormula_, formula);
}
void RDGroupOptions::SetInstanceIdField(RDFieldDefinition* field) {
  instanceId_.Set(field);
}
void RDGroupOptions::SetParentIdField(RDFieldDefinition* field) {
  parentId_.Set(field);
}

void RDGroupOptions::RenameInConditions(std::string_view oldName, std::string_view newName, FieldKind kind) {
  if (specified_)
    for (RDValueRange& range : specified_->ranges)
      RDFieldManager::RenameInFormulaText(range.condition, oldName, newName, kind);
  // Needed without ranges too: the test for null also contains the name of the condition field.
  Refresh();
}

void RDGroupOptions::RenameColumnInConditions(std::string_view table, std::string_view oldName,
                                              std::string_view newName) {
  if (specified_)
    for (RDValueRange& range : specified_->ranges)
      RDFieldManager::RenameColumnInFormulaText(range.condition, table, oldName, newName);
  Refresh();
}

void RDGroupOptions::EnumerateFields(FieldCollector& fields, FieldWalk walk, bool withNameFormula) const {
  orderFormula_.EnumerateFields(fields, walk);
  if (withNameFormula) nameFormula_.EnumerateFields(fields, walk);
  nameField_.EnumerateFields(fields, walk);
  for (const FieldReference* field : {&conditionField_, &parentId_, &instanceId_})
    field->EnumerateFields(fields, walk);
}

void RDGroupOptions::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) {
  // The cast gives the address of the group's QMObject part, which is what `source` points to.
  if (linkedGroup_ && source == static_cast<QMObject*>(linkedGroup_)) {
    if (hint == HintDeleted) {
      follow(nullptr);
      conditionField_.Set(nullptr);
      orderFormula_.Set(nullptr);  // Nothing could compile it once its column has gone.
    }
    if (hint == HintGroupConditionChanged && attached_ && nameField_)
      nameField_->NotifyDependents(hint, value);
  } else if (hint == HintValueTypeChanged && conditionField_.Is(source)) {
    // A date that gets a time is still grouped by quarters. Conditions that the new type lacks become its
    // first.
    const FieldType type = conditionField_->GetValueType();
    // `value` is the former type. The name and the need for the original order are asked with it
    // before condition_ changes, since the old number would be misread under the new type.
    const std::string condition = GetGroupConditionName(FieldType(value), condition_);
    const bool neededOriginalOrder = ConditionNeedsOriginalOrder(FieldType(value), condition_);
    // Moved by name: "by hour" goes from 2 to 10 when a Time becomes a DateTime. When a DateTime
    // becomes a Date, the name is not found and the condition is 0.
    condition_ = LookupGroupConditionName(condition, type).value_or(0);
    // The original order was there for the old condition. Once that no longer applies, the groups
    // are sorted upwards.
    if (neededOriginalOrder && !NeedsOriginalOrder()) direction_ = vrAscendingOrder;
    if (attached_ && nameField_) nameField_->NotifyDependents(hint, value);
    // Formulas with totals of the group name its condition. The first one has a name for some types only.
    if (GetGroupConditionName(type, condition_) != condition && attached_ && linkedGroup_)
      linkedGroup_->NotifyDependents(HintGroupConditionChanged);
  } else if (hint == HintDeleted) {
    onFieldDeleted(source);
  }
}

void RDGroupOptions::onFieldDeleted(QMObject* field) {
  // The tree needs both fields, so the loss of either one ends it.
  for (FieldReference* id : {&instanceId_, &parentId_})
    if (id->Is(field)) {
      id->Set(nullptr);
      hierarchical = false;
    }
  // Attached options send this notice themselves when they give one of these up (replaceOwnField).
  for (FieldReference* own :
       std::initializer_list<FieldReference*>{&nameField_, &orderFormula_, &nameFormula_})
    if (!attached_ && own->Is(field)) own->Set(nullptr);
  // Losing any other field leaves the grouping as it is. Without its condition field the group has
  // nothing to be formed on, so condition, source of names and own fields all go.
  if (!conditionField_.Is(field)) return;
  conditionField_.Set(nullptr);
  condition_ = groupNameSource = 0;
  dropOwnFields();
}

}  // namespace vr
