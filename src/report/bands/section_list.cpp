// The report's pairs, and the list of all their sections, which is made anew from the pairs after each edit.
#include <unordered_set>

#include "report/bands/areas.h"
#include "report/bands/bands.h"
#include "report/bands/layout_edits.h"
#include "report/bands/rulers.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/special_fields.h"
#include "report/needs/automation.h"
#include "report/objects/drawing_object.h"

namespace vr {
namespace {

// The count goes down only at pairs of the wanted kind. With n at 1 the first match is passed over
// and the second returned; null means that there are too few.
RDAreaPair* nthOfKind(const QMOwnerArray<RDAreaPair>& pairs, AreaKind kind, uint16_t n = 0) {
  for (auto& pair : pairs)
    if (pair->GetKind() == kind && n-- == 0) return pair.get();
  return nullptr;
}

// The place of a new group: behind the innermost one.
int32_t placeOfNewGroup(const QMOwnerArray<RDAreaPair>& pairs) {
  return pairs.Find(nthOfKind(pairs, AreaKind::Detail));
}

// Sections are compared by address alone, but visit gets a reference, so those in the first list
// must still be alive.
template <class Visit>
void forEachMissing(const std::vector<RDSection*>& sections, const std::vector<RDSection*>& in, Visit visit) {
  const std::unordered_set<const RDSection*> known(in.begin(), in.end());
  for (RDSection* section : sections)
    if (!known.contains(section)) visit(*section);
}

// What hides an area as a whole goes to each of its sections: some of them come from another area.
void hideEachSection(RDArea& area) {
  using enum SectionOption;
  RDSectionOptions& whole = area.GetOptions();
  // A fixed hiding for drill-down is first turned into plain suppression, so that the steps below
  // need to hand on only one option. A formula for it is left alone.
  if (whole->hideForDrillDown && !whole.HasFormula(HideForDrillDown)) {
    whole.ClearOption(HideForDrillDown);
    whole.ClearOption(Suppress);
    whole.edit().suppress = true;
  }
  const bool byFormula = whole.HasFormula(Suppress);
  if (!whole->suppress && !byFormula) return;
  for (auto& section : area.GetSections()) {
    // A fixed suppression is copied over whatever the section has. A formula goes only to a
    // section that is neither suppressed nor has its own formula for it.
    RDSectionOptions& own = section->GetDesignOptions();
    // There is room for one formula, and the section's own is nearer.
    if (!byFormula || (!own->suppress && !own.HasFormula(Suppress))) own.CopyOption(Suppress, whole);
  }
  // Comes last, because the sections copy the option from here. If it stayed, it would also hide
  // sections that join this area later.
  whole.ClearOption(Suppress);
}

// Objects keep their places and their order, and what ended in one section ends in the other.
void handOverContents(RDReportDefinition& report, RDSection& from, RDSection& to) {
  // Runs over a copy, so that the loop holds even if setting the end section changes the list.
  for (RDDrawingObject* object : std::vector(from.GetSpanningObjects())) object->SetEndSection(&to);
  // Takes the first object each time until none is left, which keeps their order in the other
  // section.
  while (!from.GetObjects().IsEmpty()) {
    RDReportObject& object = to.AddObject(from.RemoveObject(*from.GetObjects()[0]));
    // The horizontal guidelines belong to the old section and do not come along, so the object
    // lets go of them.
    object.DetachHorizontalGuidelines();
    ObjectSectionNotice moved(object, &from, object.GetContentRect(), object.HasConditionalFormulas(), 1);
    report.Changed(ChangeObjectMoved, &moved);
    ObjectRectNotice placed(object, &to, object.GetContentRect());
    report.Changed(ChangeObjectInserted, &placed);
  }
  SetSectionHeight(report, to, from.GetHeight());
  to.SetSectionOptions(from.GetSectionOptions());
  to.GetDesignOptions().edit().kind = to.GetAreaKind();  // These options named a page area.
}

// Those of an area and of its sections but one.
std::vector<RDSectionOptionsInstance> optionsOfOthers(const RDArea& area, const RDSection* leaving) {
  // These are copies, so RemoveSection can compare the state before a removal with the state after
  // it. Null leaves out no section.
  std::vector<RDSectionOptionsInstance> options{*area.GetOptions()};
  for (auto& section : area.GetSections())
    if (section.get() != leaving) options.push_back(*section->GetDesignOptions());
  return options;
}

// Numbers the groups by their places. Their dependents hear of it once all have their numbers.
void renumberGroups(const RDReportDefinition& report) {
  std::vector<std::pair<RDGroupAreaPair*, uint16_t>> moved;  // with the old number
  for (uint16_t n = 0; RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n) {
    const uint16_t old = group->GetIdentifier().groupNumber;
    if (old == n) continue;
    // If the first of three groups has gone, numbers 1 and 2 become 0 and 1. Both are set before
    // the loop below tells anyone, so no dependent meets two groups with the same number.
    group->SetGroupNumber(n);
    moved.emplace_back(group, old);
  }
  for (auto [group, old] : moved) group->NotifyDependents(HintGroupNumberChanged, old);
}

}  // namespace

// ---- Lookups

uint16_t RDReportDefinition::GetNumberOfGroups() const {
  return uint16_t(std::ranges::count_if(pairs_, [](auto& pair) { return pair->IsGroupPair(); }));
}

// The cast relies on each pair of kind Group being an RDGroupAreaPair. Null means that there is no
// group with this number.
RDGroupAreaPair* RDReportDefinition::GetGroupAreaPair(uint16_t n) const {
  return static_cast<RDGroupAreaPair*>(nthOfKind(pairs_, AreaKind::Group, n));
}

RDAreaPair* RDReportDefinition::GetPageAreaPair() const {
  return nthOfKind(pairs_, AreaKind::Page);
}

RDAreaPair* RDReportDefinition::GetReportAreaPair() const {
  return nthOfKind(pairs_, AreaKind::Report);
}

RDDetailArea* RDReportDefinition::GetDetailArea() const {
  return static_cast<RDDetailArea*>(nthOfKind(pairs_, AreaKind::Detail));
}

// With two groups, level 0 is the report, levels 1 and 2 are groups 0 and 1, and level 3 or higher
// is the detail.
RDAreaPair* RDReportDefinition::GetAreaPairForLevel(uint16_t level) const {
  if (level == 0) return GetReportAreaPair();
  if (RDAreaPair* group = GetGroupAreaPair(level - 1)) return group;
  return GetDetailArea();
}

int32_t RDReportDefinition::GetAreaPairIndex(const RDAreaPair* pair) const {
  return pairs_.Find(pair);
}

int32_t RDReportDefinition::GetSectionIndex(const RDSection* section) const {
  return indexIn(sections_, section);
}

RDSection* RDReportDefinition::GetSection(AreaKind kind, uint16_t index, uint16_t group, bool header) const {
  // The group number counts only for group areas; for another kind the first pair is taken.
  const RDAreaPair* pair = nthOfKind(pairs_, kind, kind == AreaKind::Group ? group : 0);
  if (!pair) return nullptr;
  const QMOwnerArray<RDSection>& sections = pair->GetArea(header).GetSections();
  return index < sections.GetSize() ? sections[index] : nullptr;
}

RDFieldObject* RDReportDefinition::FindObjectInAreas(const RDFieldDefinition& field) const {
  for (auto& pair : pairs_)
    if (RDFieldObject* object = pair->FindFieldObject(field)) return object;
  return nullptr;
}

// Where several groups match, the one with the lowest number is returned.
RDGroupAreaPair* RDReportDefinition::FindGroupAreaPair(const RDGroupOptions& options, bool ignoreOrder,
                                                       bool fieldOnly) const {
  // The members of a cube come in the cube's order, whatever is asked for.
  const RDFieldDefinition* field = options.GetConditionField();
  ignoreOrder = ignoreOrder || (field && field->IsOlapField());
  for (uint16_t n = 0; RDGroupAreaPair* group = GetGroupAreaPair(n); ++n)
    if (group->IsSameGroupAs(options, ignoreOrder, fieldOnly)) return group;
  return nullptr;
}

bool RDReportDefinition::HasHierarchicalGroups() const {
  return std::ranges::any_of(pairs_, [](auto& pair) { return pair->UsesHierarchicalGrouping(); });
}

bool RDReportDefinition::UsesOnlyBasicGrouping() const {
  return groupSorts_.IsEmpty() && !HasHierarchicalGroups();
}

// ---- Sections

// Sections that have left their pair must still be alive: they leave the report's members here.
void RDReportDefinition::BuildSectionList() {
  std::vector<RDAreaPair*> pairs;
  for (auto& pair : pairs_) pairs.push_back(pair.get());
  // The new list is in place before the main report hears of any change, and the old one is kept
  // just long enough to find the differences. Without a document, the list is all that is made.
  const std::vector<RDSection*> before = std::exchange(sections_, SectionsInPrintOrder(pairs));
  if (!document_) return;
  RDReportDocument& main = document_->GetMainReport();
  forEachMissing(before, sections_, [&](RDSection& section) { removeReportMember(main, section); });
  forEachMissing(sections_, before, [&](RDSection& section) { addReportMember(main, section); });
}

RDSection& RDReportDefinition::InsertSection(std::unique_ptr<RDSection> inserted) {
  RDAreaPair* pair = inserted->GetAreaPair();
  // The section must already name a pair of this report. A foreign pair is refused by an exception
  // before anything has changed.
  if (GetAreaPairIndex(pair) == kNotFound) QMThrowError(error::notSupported);
  RDSection& section = pair->InsertSection(std::move(inserted));
  BuildSectionList();
  Changed(ChangeSections);
  return section;
}

// Gives the section back only if it is taken out without being deleted. Null can mean that it was
// deleted, that it was not in this report, or that a host deleted it on hearing the notice.
std::unique_ptr<RDSection> RDReportDefinition::RemoveSection(RDSection& section, bool deleteIt) {
  if (GetSectionIndex(&section) == kNotFound) return nullptr;
  const QMOwnerArray<RDReportObject>& objects = section.GetObjects();
  // A host that hears of what goes may delete the section itself.
  const auto isThere = [&] {
    return GetSectionIndex(&section) != kNotFound;
  };
  // The check for the section comes first, because the object list is part of it and would be gone
  // too. If an object cannot be removed the loop ends, and what is left goes with the section.
  while (deleteIt && isThere() && !objects.IsEmpty())
    if (RemoveObject(*this, *objects[objects.GetSize() - 1])) break;
  if (!isThere()) return nullptr;
  SectionIndexNotice notice(section, deleteIt);
  Notify(ChangeSectionRemoved, &notice);
  if (!isThere()) return nullptr;
  const RDArea& area = *section.GetArea();
  // Taken before the removal, since that can change the options of the sections that stay. The
  // comparison further down decides whether a plain modified mark is enough.
  const std::vector<RDSectionOptionsInstance> before = optionsOfOthers(area, &section);
  std::unique_ptr<RDSection> removed = section.GetAreaPair()->RemoveSection(section);
  // The removed section is still held here, as BuildSectionList needs it alive to take it out of
  // the report's members.
  BuildSectionList();
  if (!deleteIt) {
    MarkModified();
    return removed;
  }
  removed.reset();
  if (before == optionsOfOthers(area, nullptr)) {
    MarkModified();
  } else {  // The only section that is left has handed page breaks to its area.
    SectionIndexNotice alone(*area.GetFirstSection(), 0);
    Changed(ChangeSections, &alone);
  }
  return nullptr;
}

ErrorCode RDReportDefinition::ConvertPageAreasToReportAreas() {
  RDAreaPair *page = GetPageAreaPair(), *report = GetReportAreaPair();
  // Without a page pair there is nothing to convert, and that counts as success.
  if (!page) return 0;
  if (!report) return QMSetError(error::notSupported);
  // InsertSection can throw, and this turns the exception into an error code for the caller.
  return guarded([&] {
    // Must come before any section changes its area, or the report area's suppression would also
    // cover the page sections that arrive.
    for (const RDAreaPair* pair : {page, report})
      for (bool header : {true, false}) hideEachSection(pair->GetArea(header));
    for (bool header : {true, false})
      for (auto& section : page->GetArea(header).GetSections()) {
        // The new section goes behind those already there: with two sections in the report header,
        // the first page header section gets index 2 and the next one 3.
        const auto next = uint16_t(report->GetArea(header).GetSections().GetSize());
        handOverContents(*this, *section, InsertSection(report->CreateSection(header, next)));
      }
    for (bool header : {true, false}) {
      const QMOwnerArray<RDSection>& sections = page->GetArea(header).GetSections();
      // The page sections were only emptied above, so that loop could walk their list undisturbed.
      // They go here, from the last, as each removal shortens the list.
      for (int32_t i = sections.GetSize(); i--;) RemoveSection(*sections[i], true);
    }
    // By now the pair has no sections left, so the section list needs no rebuilding.
    pairs_.Delete(page);
  });
}

// ---- Groups

RDGroupAreaPair& RDReportDefinition::InsertGroupAreaPair(std::unique_ptr<RDGroupAreaPair> inserted,
                                                         bool notify) {
  // Taken before the pointer is moved from, since it is the result.
  RDGroupAreaPair& group = *inserted;
  pairs_.InsertAt(At{placeOfNewGroup(pairs_)}, std::move(inserted));
  BuildSectionList();
  RecomputeAlertLevels();
  if (notify) Changed(ChangeGroups);
  return group;
}

std::unique_ptr<RDGroupAreaPair> RDReportDefinition::DeleteGroupAreaPair(RDGroupAreaPair& group,
                                                                         bool deleteIt) {
  if (GetAreaPairIndex(&group) == kNotFound) return nullptr;
  // The number is noted while the group is still in its place.
  GroupRemovalNotice notice(group, deleteIt, group.GetIdentifier().groupNumber);
  Notify(ChangeGroupRemoved, &notice);
  if (GetAreaPairIndex(&group) == kNotFound) return nullptr;  // A host that heard of it has deleted it.
  std::unique_ptr<RDGroupAreaPair> removed(static_cast<RDGroupAreaPair*>(pairs_.Remove(&group).release()));
  // Comes before the group is destroyed, because its sections must be alive when they leave the
  // report's members.
  BuildSectionList();
  if (deleteIt) {
    // The group's name goes wherever it is shown. Until then it must not take the number of the next group.
    const FieldReferenceTo name(nullptr, removed->GetGroupOptions().GetGroupNameField(), CountedAs::Hold);
    // The reference above keeps the name field alive past its group. The field then leaves the
    // group, the other groups get their numbers, and only then do the field's dependents hear that
    // it is deleted. A group that is only taken out leaves the other numbers alone.
    removed.reset();
    if (name) name->SetGroup(GroupOwner::Report, kNoIndex);
    renumberGroups(*this);
    if (name) name->NotifyDependents(HintDeleted);
  }
  RecomputeAlertLevels();
  Changed(ChangeGroups);
  return removed;
}

void BindRepeatedGroups(const RDReportDefinition& report) {
  auto repeats = [&](const RDGroupAreaPair& group) {
    // Only the condition field is compared, not the order. With groups on A, B and A, the
    // dependents of groups 0 and 2 are told, and those of group 1 are not.
    for (uint16_t n = 0; const RDGroupAreaPair* other = report.GetGroupAreaPair(n); ++n)
      if (other != &group && other->IsSameGroupAs(group.GetGroupOptions(), true, true)) return true;
    return false;
  };
  for (uint16_t n = 0; RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n)
    if (repeats(*group)) group->NotifyDependents(HintGroupConditionChanged);
}

// Groups that are not named stay, inside those that are.
void RDReportDefinition::ReorderGroups(std::span<RDGroupAreaPair* const> order) {
  // Runs from the last name to the first and puts each group outermost, so the first name ends up
  // outermost. Groups A, B, C with the order C, A become A, B, C and then C, A, B.
  for (auto named = order.rbegin(); named != order.rend(); ++named) {
    // Removing a group cannot shift this index, because no group lies before it.
    const int32_t outermost = GetAreaPairIndex(GetGroupAreaPair(0));
    if (auto pair = pairs_.Remove(*named)) pairs_.InsertAt(At{outermost}, std::move(pair));
  }
  BuildSectionList();
  // The numbers must follow the new places before repeated groups are looked for, since the lookup
  // and its notices go by group.
  renumberGroups(*this);
  BindRepeatedGroups(*this);
  RecomputeAlertLevels();
  Changed(ChangeGroups);
}

// ---- Guidelines

RDGuideline& RDReportDefinition::AddGuideline(int32_t position, int32_t index) {
  if (!ruler_) ruler_ = std::make_unique<RDHorizontalRulerDefinition>(this);
  RDGuideline& guideline = ruler_->CreateGuideline(index);
  // The position is set before the notice, so whoever hears of the guideline finds it in place.
  guideline.SetPosition(position);
  Changed(ChangeGuidelines);
  return guideline;
}

void RDReportDefinition::DeleteGuideline(RDGuideline& guideline) {
  if (!ruler_ || !ruler_->DeleteGuideline(&guideline)) return;
  // An empty ruler is not kept; AddGuideline makes a new one when needed.
  if (ruler_->GetGuidelines().IsEmpty()) ruler_.reset();
  Changed(ChangeGuidelines);
}

int32_t RDReportDefinition::GetGuidelineIndex(const RDGuideline* guideline) const {
  return ruler_ ? ruler_->GetGuidelines().Find(guideline) : kNotFound;
}

RDGuideline* RDReportDefinition::GetGuideline(int32_t index) const {
  return ruler_ ? ruler_->GetGuideline(index) : nullptr;
}

// Drops all the report's guidelines at once and, unlike DeleteGuideline, does not call Changed.
void RDReportDefinition::DeleteRuler() {
  ruler_.reset();
}

}  // namespace vr
