// The four kinds of pairs. Their stored forms lie in band_records.cpp.
#include "framework/app/message.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/summary_field.h"
#include "text_ids.h"

namespace vr {
namespace {

// The first answer of a section that is not null, false or 0.
template <class Ask>
auto firstAnswer(const RDAreaPair& pair, Ask ask) {
  using Answer = std::invoke_result_t<Ask, RDSection&>;
  // The header's sections are asked before the footer's, in their order, and those after the first
  // answer are not asked at all.
  for (bool header : {true, false})
    for (auto& section : pair.GetArea(header).GetSections())
      if (Answer answer = ask(*section)) return answer;
  // No section had an answer: null for the searches below, and 0, which is no error, for
  // RefreshObjects.
  return Answer{};
}

// Built on firstAnswer: the wrapper answers false each time, so the walk never stops early and
// reaches the sections of both areas, header first.
template <class Visit>
void forEachSection(const RDAreaPair& pair, Visit visit) {
  firstAnswer(pair, [&](RDSection& section) {
    visit(section);
    return false;
  });
}

bool hasMarkedObject(const RDArea& area) {
  return std::ranges::any_of(area.GetSections(), [](auto& section) { return section->HasMarkedObject(); });
}

// The pair's name, from a list of texts with one for each kind.
std::string nameOfPair(const RDAreaPair& pair, uint32_t list) {
  // The texts must lie in the order of AreaKind, beginning with Page: a kind whose value is 2
  // above Page takes the text at list + 2.
  const uint32_t id = list + uint32_t(pair.GetKind()) - uint32_t(AreaKind::Page);
  // Only the group's text has a place for a number, which counts from 1. A text that cannot be
  // formatted gives an empty name.
  return pair.IsGroupPair() ? QMFormatMessage(id, pair.GetGroupNumber()).value_or("") : resourceText(id);
}

}  // namespace

RDAreaPair::RDAreaPair(RDReportDefinition* report, RDAreaPairIdentifier identifier)
    : report_(report), identifier_(identifier) {
  // Without a report both area pointers stay null. GetArea, IsHidden and VisitUsedFields
  // dereference them, so createAreas has to run before any of these is called.
  if (!report) return;
  createAreas();
  // The areas must exist by now, for CreateSection binds the section to one of them. A combination
  // without a row in the table gets no section.
  for (bool header : {true, false})
    if (bandRow(GetKind(), header)) AddSection(CreateSection(header, 0));
}

RDAreaPair::~RDAreaPair() {
  // Dependents are told while both areas are still there to be asked. The resets then fix the
  // order, header before footer; left to the members' own destruction it would be the reverse.
  NotifyDependents(HintDeleted);
  header_.reset();
  footer_.reset();
}

void RDAreaPair::createAreas() {
  header_ = std::make_unique<RDArea>(*this, true);
  footer_ = std::make_unique<RDArea>(*this, false);
}

int16_t RDAreaPair::GetGroupNumber() const {
  // The stored number counts from 0, so the group stored as 0 answers 1.
  if (IsGroupPair()) return int16_t(identifier_.groupNumber + 1);
  return GetKind() == AreaKind::Report ? 0 : -1;
}

// ---- Sections

std::unique_ptr<RDSection> RDAreaPair::CreateSection(bool header, uint16_t index) const {
  // Details take sections in the header only, so a request for their footer is turned to the
  // header, and the new section then says so in its identifier too.
  return std::make_unique<RDSection>(GetArea(header || GetKind() == AreaKind::Detail), index);
}

RDSection& RDAreaPair::AddSection(std::unique_ptr<RDSection> section) {
  RDArea& area = GetArea(section->IsHeader());
  return area.AddSection(std::move(section));
}

RDSection& RDAreaPair::InsertSection(std::unique_ptr<RDSection> section) {
  // Copied before the call below: the section is moved away there, and its pointer could already
  // be empty when the index is read.
  const RDSectionIdentifier place = section->GetIdentifier();
  return GetArea(place.header).InsertSection(std::move(section), place.index);
}

std::unique_ptr<RDSection> RDAreaPair::RemoveSection(RDSection& section) {
  return GetArea(section.IsHeader()).RemoveSection(section);
}

// ---- Whether it shows. The empty footer of the details counts as hidden.

bool RDAreaPair::IsHidden() const {
  // An area without sections counts as hidden in RDArea::IsHidden, so for the details the header
  // alone decides.
  return header_->IsHidden() && footer_->IsHidden();
}

bool RDAreaPair::IsDrillDownVisible() const {
  // This reads the options of the area itself, not its sections, so the empty footer of the
  // details has to be left out by name.
  return header_->IsDrillDownVisible() && (GetKind() == AreaKind::Detail || footer_->IsDrillDownVisible());
}

bool RDAreaPair::IsHiddenForDrillDownOnly() const {
  // Both areas must be hidden, but one that a drill-down opens is enough. With a header hidden for
  // drill-down that has an unsuppressed section, and a suppressed footer, the answer is true.
  return IsHidden() && (header_->IsHiddenForDrillDownOnly() || footer_->IsHiddenForDrillDownOnly());
}

bool RDAreaPair::IsMultiColumn() const {
  if (!report_) return false;
  const ReportSettings& settings = report_->settings;
  // Groups run in columns only in a report of multiple columns that also formats its groups so.
  // Details do in every kind of report but the columnar one, and the pairs of page and report
  // never do.
  if (IsGroupPair()) return settings.kind == ReportKind::MultipleColumns && settings.layout.formatGroups;
  return GetKind() == AreaKind::Detail && settings.kind != ReportKind::Columnar;
}

bool RDAreaPair::HeaderHasMarkedObject() const {
  return header_ && hasMarkedObject(*header_);
}

bool RDAreaPair::FooterHasMarkedObject() const {
  return footer_ && hasMarkedObject(*footer_);
}

bool RDAreaPair::CheckSaveInOldFormat(std::string& message) const {
  // Only a group can answer true here, so the other kinds pass and leave the message as it was.
  if (!UsesHierarchicalGrouping()) return true;
  appendOlderFormatReason(message, error::hierarchicalGroupingNotInOldFormat);
  return false;
}

// ---- Objects and fields

ErrorCode RDAreaPair::RefreshObjects() {
  // An error code other than 0 counts as an answer, so the first failure ends the walk and the
  // sections after it are not refreshed.
  return firstAnswer(*this, [](RDSection& section) { return section.RefreshObjects(); });
}

RDFieldObject* RDAreaPair::FindFieldObject(const RDFieldDefinition& field) const {
  return firstAnswer(*this, [&](RDSection& section) { return section.FindFieldObject(field); });
}

RDFieldObject* RDAreaPair::FindSummaryObject(const SummaryOperands& operands) const {
  return firstAnswer(*this, [&](RDSection& section) { return section.FindSummaryObject(operands); });
}

RDFieldObject* RDAreaPair::FindGroupSummaryObject(VRSummaryType operation, int16_t baseGroup) const {
  return firstAnswer(*this, [&](RDSection& s) { return s.FindGroupSummaryObject(operation, baseGroup); });
}

RDTextObject* RDAreaPair::FindTextObjectByText(std::string_view text) const {
  return firstAnswer(*this, [&](RDSection& section) { return section.FindTextObjectByText(text); });
}

void RDAreaPair::CollectFieldDefinitions(std::vector<RDFieldDefinition*>& fields) const {
  forEachSection(*this, [&](RDSection& section) { section.CollectFieldDefinitions(fields); });
}

void RDAreaPair::VisitUsedFields(FieldCollector& fields, FieldWalk walk, bool withSections, bool) const {
  // The options of both areas are read even when the sections are left out, so both areas must
  // exist. The unnamed last parameter matters only to the override for groups.
  header_->GetOptions().GetUsedFields(fields, walk);
  footer_->GetOptions().GetUsedFields(fields, walk);
  if (withSections) forEachSection(*this, [&](RDSection& section) { section.VisitUsedFields(fields, walk); });
}

// ---- Names

std::string RDAreaPair::GetLongDescription() const {
  return nameOfPair(*this, textId::areaNames);
}

std::string RDAreaPair::GetAbbreviation() const {
  return nameOfPair(*this, textId::areaShortNames);
}

const std::string& RDAreaPair::GetXmlTagName() {
  // The call is virtual: for a group the text includes its grouping, in the middle wording.
  return nameXmlTag(xmlTag_, report_, GetLongDescription(), "FormattedAreaPair", GetKind() == AreaKind::Page);
}

// ---- Groups

RDGroupAreaPair::RDGroupAreaPair(uint16_t groupNumber, RDReportDefinition* report)
    : RDAreaPair(report, {AreaKind::Group, groupNumber}) {
  // A pair made without a report leaves its options unattached here; SetGroupCondition attaches
  // them in any case.
  if (report) attachOptions();
}

// The group's dependents hear of its end while it still is a group.
RDGroupAreaPair::~RDGroupAreaPair() {
  // Once this body is done, the options are destroyed and virtual calls reach only RDAreaPair, so
  // a dependent could no longer ask for the group's condition or its description.
  NotifyDependents(HintDeleted);
}

void RDGroupAreaPair::attachOptions() {
  options_.SetLinkedOwner(this);
  options_.SetAttached(true);
}

void RDGroupAreaPair::SetGroupNumber(uint16_t number) {
  // The number is kept in the pair, in both areas and in each section, and all must agree. The
  // pair comes first, because the options below read it from there. Given 2, GetGroupNumber then
  // answers 3.
  identifier_.groupNumber = number;
  GetHeaderArea().SetGroupNumber(number);
  GetFooterArea().SetGroupNumber(number);
  options_.SetLinkedOwner(this);  // again: they take the new number from it
}

void RDGroupAreaPair::SetGroupCondition(const RDGroupOptions& options) {
  // A caller may change the options in place through GetGroupOptions and pass the same object,
  // just to have the dependents told.
  if (&options != &options_) options_ = options;
  // Attached after the copy, so that the options belong to this pair whatever they were copied
  // from. The dependents hear last, when the new condition is complete.
  attachOptions();
  NotifyDependents(HintGroupConditionChanged);
}

bool RDGroupAreaPair::IsSameGroupAs(const RDGroupOptions& other, bool ignoreOrder, bool fieldOnly) const {
  // Fields are compared by address: two definitions with the same content are different groups,
  // while two options without a field agree here.
  if (options_.GetConditionField() != other.GetConditionField()) return false;
  return fieldOnly || (options_.GetCondition() == other.GetCondition() &&
                       (ignoreOrder || options_.GetSortDirection() == other.GetSortDirection()));
}

void RDGroupAreaPair::CollectSummaries(std::vector<RDFieldDefinition*>& summaries, bool fromSections) const {
  if (fromSections)
    return forEachSection(*this, [&](RDSection& section) { section.CollectSummaries(summaries); });
  // This way needs a report. It also finds summaries that no section shows, and takes those whose
  // pair is this very object. The cast relies on the manager giving only summary fields for this
  // kind.
  for (RDFieldDefinition* field : report_->GetFieldManager().GetFields(FieldKind::Summary))
    if (static_cast<RDSummaryFieldDefinition*>(field)->GetAreaPair() == this) summaries.push_back(field);
}

void RDGroupAreaPair::VisitUsedFields(FieldCollector& fields, FieldWalk walk, bool withSections,
                                      bool withNameFormula) const {
  RDAreaPair::VisitUsedFields(fields, walk, withSections);
  options_.EnumerateFields(fields, walk, withNameFormula);
}

void RDGroupAreaPair::VisitGroupFormula(FieldCollector& fields, bool whenCustomOrder) const {
  RDFormulaFieldDefinition* order = options_.GetSpecifiedOrderFormula();
  // One call with true and one with false add the formula once between them, since just one of the
  // two matches the options.
  if (order && options_.HasCustomGroupOrder() == whenCustomOrder) fields.Add(order);
}

std::string RDGroupAreaPair::DescribeGrouping(Wording wording) const {
  const RDFieldDefinition* field = options_.GetConditionField();
  const VRSortDirection direction = options_.GetSortDirection();
  const std::string name = !field                     ? resourceText(textId::unknownField)
                           : wording == Wording::Long ? field->GetDescriptiveName()
                                                      : field->GetFormulaName();
  // The direction is added to the id of a text below, so a value outside the known orders must not
  // get that far. The callers take the empty answer to mean that there is nothing to describe.
  if (name.empty() || direction < vrAscendingOrder || direction > vrSpecifiedOrder) return {};
  const std::string letter = resourceText(textId::sortLetters + uint32_t(direction));

  // A missing field counts as a string, so it is described without parentheses.
  const FieldType type = field ? field->GetValueType() : FieldType::String;
  // These groups are described with parentheses for their condition, which stay empty: hosts know them so.
  const bool hasCondition = (type == FieldType::Boolean && direction == vrOriginalOrder) ||
                            (type == FieldType::Date && direction != vrSpecifiedOrder);
  // A date in ascending order thus has the parentheses in Long and Middle, but not in Short. With
  // the specified order it has them in none.
  if (hasCondition && wording != Wording::Short)
    return QMFormatMessage(textId::dateGroupDescription, "", name, "", letter).value_or("");
  return QMFormatMessage(textId::groupDescription, "", name, letter).value_or("");
}

std::string RDGroupAreaPair::GetDescription() const {
  return RDAreaPair::GetLongDescription() + DescribeGrouping(Wording::Long);
}

std::string RDGroupAreaPair::GetShortDescription() const {
  return RDAreaPair::GetLongDescription() + DescribeGrouping(Wording::Short);
}

std::string RDGroupAreaPair::GetLongDescription() const {
  return RDAreaPair::GetLongDescription() + DescribeGrouping(Wording::Middle);
}

std::string RDGroupAreaPair::GetGroupTitle() const {
  const std::string grouping = DescribeGrouping(Wording::Middle);
  // Without a grouping there is no title at all, not even the group's number.
  return grouping.empty() ? ""
                          : QMFormatMessage(textId::groupTitle, GetGroupNumber()).value_or("") + grouping;
}

}  // namespace vr
