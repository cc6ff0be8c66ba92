/*
 * Keeps the groups and summaries of a cross-tab, and turns them into a description, an archive or
 * back. On each side place 0 belongs to the grand total and the groups follow from place 1, which
 * is why group indexes and places differ by one. Applying a description reuses present groups and
 * summaries where it can, so that their objects and looks survive, and then adds or removes the
 * rest. Loading works the other way round: it first builds the groups and summaries from their
 * fields, and then reads stored details into the objects that this has created.
 */
#include "engine/grids/cross_tab_definition.h"

#include <algorithm>
#include <span>

#include "engine/grids/cross_tab_description.h"
#include "engine/grids/group_names.h"
#include "engine/grids/object/cross_tab_object.h"
#include "framework/base/text.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/summary_field.h"
#include "report/fields/whole_numbers.h"
#include "report/objects/formatted_fields.h"

namespace vr {
namespace {

// The cast holds because CreateGroup makes the groups of this definition, the grand total
// included, as RDCrossTabGroup.
const RDGroupOptions& optionsOf(const RDGridGroup& group) {
  return static_cast<const RDCrossTabGroup&>(group).GetGroupOptions();
}

RDSummaryFieldDefinition* summaryOf(const RDGridObjectDefinition& definition, size_t i) {
  return dynamic_cast<RDSummaryFieldDefinition*>(definition.GetSummaryField(i));
}

// A sum needs more room than the count whose place it takes.
void widenForSummary(const RDGridObjectDefinition& definition, size_t i) {
  // Widths never shrink here. An object 900 wide whose natural width is 1200 becomes 1200, and one
  // that needs only 800 stays at 900. The cell's size is computed again only after such a change.
  for (size_t at = 0; at < definition.GetCellCount(); ++at) {
    RDGridCell& cell = *definition.GetCellAt(at);
    RDFieldObjectInCrossTab& object = *cell.GetObjectAt(i);
    const std::optional<Size> natural = object.GetNaturalSize();
    if (!natural || natural->cx <= object.GetWidth()) continue;
    object.SetWidth(natural->cx);
    cell.ComputeSize();
  }
}

// What tells which of the present groups a described one is.
struct GroupIdentity {
  const RDFieldDefinition* field = nullptr;
  int32_t condition = 0;
  std::string alias;
  bool operator==(const GroupIdentity&) const = default;
};

// Finds the part that becomes the first wanted one, or answers the number of parts if none does. A part that
// is wanted later, as it is, stays for that with its looks.
template <class Part, class Kin>
size_t findToChange(const std::vector<Part>& present, std::span<const Part> wanted, Kin isKin) {
  // Only surplus parts may change. With A, A and B present and A and C still wanted, A is there
  // twice but wanted once, so the first A may become something else if it is kin. With A wanted
  // twice, neither would be given up.
  const auto canChange = [&](const Part& one) {
    return isKin(one) && std::ranges::count(present, one) > std::ranges::count(wanted, one);
  };
  return size_t(std::ranges::find_if(present, canChange) - present.begin());
}

}  // namespace

RDCrossTabDefinition::RDCrossTabDefinition(RDCrossTabObject& crossTab, std::unique_ptr<RDCrossTabStyle> style)
    : RDGridObjectDefinition(crossTab),
      style_(style ? std::move(style) : std::make_unique<RDCrossTabStyle>()) {}

std::unique_ptr<RDGridCell> RDCrossTabDefinition::CreateCell() {
  return std::make_unique<RDCrossTabCell>(this);
}

std::unique_ptr<RDGridGroup> RDCrossTabDefinition::CreateGroup(Axis axis) {
  // The number passed on is that of the groups already there, without the grand total. The grand
  // total and the first group both get 0, the second group gets 1.
  return std::make_unique<RDCrossTabGroup>(axis, this, uint8_t(GetGroupCount(axis)));
}

ErrorCode RDCrossTabDefinition::Pivot() {
  style_->Transpose();
  return RDGridObjectDefinition::Pivot();
}

// ---- Groups

ErrorCode RDCrossTabDefinition::AddGrandTotal(Axis axis) {
  return GetCount(axis) ? 0 : Append(CreateGroup(axis));
}

ErrorCode RDCrossTabDefinition::AddGroup(Axis axis, RDFieldDefinition& field) {
  return InsertGroup(axis, SIZE_MAX, RDGroupOptions(&field), {});
}

ErrorCode RDCrossTabDefinition::InsertGroup(Axis axis, size_t place, const RDGroupOptions& options,
                                            std::string alias) {
  // The limit is checked before the grand total is added, so a refused group leaves the side as it
  // was.
  if (GetGroupCount(axis) >= kMostGroups) return QMSetError(error::notSupported);
  if (auto e = AddGrandTotal(axis)) return e;
  return guarded([&] {
    std::unique_ptr<RDGridGroup> group = CreateGroup(axis);
    static_cast<RDCrossTabGroup&>(*group).SetGroupOptions(options);
    group->SetAlias(std::move(alias));
    return Insert(axis, std::max<size_t>(place, 1), std::move(group));  // The grand total keeps place 0.
  });
}

const RDGroupOptions* RDCrossTabDefinition::GetGroupOptions(Axis axis, size_t i) const {
  const RDGridGroup* group = GetGroup(axis, i);
  return group ? &optionsOf(*group) : nullptr;
}

size_t RDCrossTabDefinition::GetGroupIndex(const RDGridGroup& group) const {
  return GetIndexOf(group).value_or(0);
}

bool RDCrossTabDefinition::SharesOrderField() const {
  for (size_t row = 0; row < GetCount(Axis::Rows); ++row)
    for (size_t column = 0; column < GetCount(Axis::Columns); ++column) {
      // The formulas are compared as objects, not by their text. Groups without such a formula
      // give null and must not count as sharing one.
      const auto* formula = optionsOf(*GetAt(Axis::Rows, row)).GetSpecifiedOrderFormula();
      if (formula && formula == optionsOf(*GetAt(Axis::Columns, column)).GetSpecifiedOrderFormula())
        return true;
    }
  return false;
}

void RDCrossTabDefinition::NotifyOrderFields() {
  for (Axis axis : kAxes)
    for (size_t i = 0; i < GetCount(axis); ++i) {
      // The reference keeps the formula while its dependents hear of it.
      const FormulaReference formula(nullptr, optionsOf(*GetAt(axis, i)).GetSpecifiedOrderFormula());
      if (formula) formula->NotifyDependents(HintStale);
    }
}

ErrorCode RDCrossTabDefinition::CheckGroupFields() const {
  constexpr PerAxis<ErrorCode> kMissing{error::crossTabRowFieldMissing, error::crossTabColumnFieldMissing};
  for (Axis axis : kAxes)
    for (size_t i = 0; i < GetCount(axis); ++i) {
      const RDFieldDefinition* field = optionsOf(*GetAt(axis, i)).GetConditionField();
      // A grand total has no field to check. Fields that have a value while records are read are
      // fine as they are.
      if (!field || field->IsEvaluatedWhileReadingRecords()) continue;
      const auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(field);
      if (formula && !formula->IsCompiled()) continue;  // Nobody knows yet when it is evaluated.
      return QMSetError(kMissing[axis], 0, field->GetFormulaName());
    }
  return 0;
}

// ---- Summaries

ErrorCode RDCrossTabDefinition::findOrMakeSummary(const VCrossTabSummarizedField& wanted,
                                                  FieldReference& summary) const {
  RDReportDefinition* report = GetGridObject().GetReportDefinition();
  RDSummaryFieldDefinition* found = nullptr;
  if (!report || !wanted.field) return QMSetError(error::notSupported);
  if (auto e = report->GetFieldManager().GetSummaryField(&GetGridObject(),
                                                         {.field = wanted.field.get(),
                                                          .operation = wanted.operation,
                                                          .second = wanted.secondField.get(),
                                                          .parameter = wanted.parameter},
                                                         found))
    return e;
  summary = FieldReference(nullptr, found, CountedAs::Hold);
  return 0;
}

ErrorCode RDCrossTabDefinition::InsertSummarizedField(size_t place, const VCrossTabSummarizedField& wanted) {
  FieldReference summary;
  // The local reference holds a newly made summary until InsertSummary has put it into the cells.
  // Without it, nothing might keep the summary alive in between.
  if (auto e = findOrMakeSummary(wanted, summary)) return e;
  return InsertSummary(place, *summary);
}

RDFieldDefinition* RDCrossTabDefinition::GetSummarizedField(size_t i) const {
  const RDSummaryFieldDefinition* summary = summaryOf(*this, i);
  return summary ? summary->GetSummarizedField() : nullptr;
}

// ---- As a whole

void RDCrossTabDefinition::Describe(VCrossTabDescription& description) const {
  description = {};
  for (Axis axis : kAxes) {
    for (size_t i = 0; i < GetGroupCount(axis); ++i) {
      const RDGridGroup& group = *GetGroup(axis, i);
      description.groups[axis].push_back({optionsOf(group), group.colour, group.GetAlias()});
    }
    // The grand total is no group in the description. Only its colour is taken over, and a side
    // that is still empty leaves the default colour.
    if (const RDGridGroup* total = GetAt(axis, 0)) description.grandTotalColour[axis] = total->colour;
  }
  for (size_t i = 0; i < GetSummaryCount(); ++i)
    if (const RDSummaryFieldDefinition* summary = summaryOf(*this, i))
      description.summaries.emplace_back(summary->GetSummarizedField(), summary->GetSummaryOperation(),
                                         summary->GetOperationParameter(),
                                         summary->GetSecondarySummarizedField());
  description.options = style_->options;
  description.crossTab = style_->crossTab;
  description.formats = style_->formats;
  description.showCellMargins = GetGridObject().HasCellMargins();
}

ErrorCode RDCrossTabDefinition::Describe(CrossTabDescription& description) const {
  VCrossTabDescription working;
  Describe(working);
  return working.ApplyTo(description);
}

ErrorCode RDCrossTabDefinition::applyGroups(Axis axis,
                                            const std::vector<CrossTabGroupDescription>& descriptions,
                                            std::vector<std::pair<RDGridGroup*, std::string>>& aliases) {
  // All descriptions are loaded before any group is touched. A failure here therefore leaves this
  // side unchanged, and the matching below can look ahead at the groups that are wanted later.
  std::vector<std::unique_ptr<RDGroupOptions>> options;
  std::vector<GroupIdentity> all;
  for (const CrossTabGroupDescription& one : descriptions) {
    options.push_back(one.Load(*GetGridObject().GetSection()));
    if (!options.back()) return QMSetError(error::memoryFull);
    all.push_back({options.back()->GetConditionField(), options.back()->GetCondition(), one.alias});
  }
  // Places from 1 up to this one are finished, and each round settles one more. What is left from
  // this place on after the last round matches no description and is deleted. No group listed in
  // aliases is among those, so the pointers there stay good for SetAliases.
  size_t place = 1;
  for (size_t i = 0; i < all.size(); ++i) {
    std::vector<GroupIdentity> groups;
    // The list is built anew in each round because swaps and insertions move the groups. Its index
    // 0 stands for the current place.
    for (size_t at = place; at < GetCount(axis); ++at) {
      const RDGroupOptions& its = optionsOf(*GetAt(axis, at));
      groups.push_back({its.GetConditionField(), its.GetCondition(), GetAt(axis, at)->GetAlias()});
    }
    // Several groups may have one field. Formulas know each by its alias, and follow when it is renamed.
    const GroupIdentity& wanted = all[i];
    const std::span<const GroupIdentity> left = std::span(all).subspan(i);
    // The search goes from strict to loose: first the same field, condition and alias, then the
    // same field and alias with another condition, and last the same field alone. This way a group
    // keeps its alias where possible, and formulas that use it still find the same group.
    size_t present = size_t(std::ranges::find(groups, wanted) - groups.begin());
    if (present == groups.size())
      present = findToChange(groups, left, [&](const GroupIdentity& group) {
        return group.field == wanted.field && group.alias == wanted.alias;
      });
    if (present == groups.size())
      present =
          findToChange(groups, left, [&](const GroupIdentity& group) { return group.field == wanted.field; });
    // Indexes in the list become places here. Suppose Country and City stand at places 1 and 2,
    // and City and Country are wanted. City is found at index 1, so present is 2 and the two are
    // swapped. In the next round Country is at index 0, which gives place 2. If nothing was found,
    // the sum equals GetCount and a new group is inserted.
    present += place;
    if (present < GetCount(axis)) {
      Swap(axis, place, present);
      auto& group = static_cast<RDCrossTabGroup&>(*GetAt(axis, place));
      group.SetGroupOptions(*options[i]);
      // A reused group is not renamed yet. ApplyDescription passes the new names on together once
      // both sides have their final groups, whereas an inserted group gets its alias at once.
      aliases.emplace_back(&group, wanted.alias);
    } else if (auto e = InsertGroup(axis, place, *options[i], wanted.alias)) {
      return e;
    }
    GetAt(axis, place++)->colour = descriptions[i].colour;
  }
  while (place < GetCount(axis)) Delete(axis, place);
  return 0;
}

ErrorCode RDCrossTabDefinition::applySummaries(const std::vector<CrossTabSummarizedField>& descriptions) {
  // These hold the references to the fields while the operands below carry bare pointers to them,
  // so they have to last until the end of the method.
  std::vector<VCrossTabSummarizedField> summaries(descriptions.size());
  std::vector<SummaryOperands> all;
  for (size_t i = 0; i < descriptions.size(); ++i) {
    VCrossTabSummarizedField& one = summaries[i];
    if (auto e = descriptions[i].Load(*GetGridObject().GetSection(), one)) return e;
    all.push_back({one.field.get(), one.operation, one.secondField.get(), one.parameter});
  }
  size_t place = 0;
  for (size_t i = 0; i < all.size(); ++i) {
    const VCrossTabSummarizedField& wanted = summaries[i];
    const SummaryOperands& operands = all[i];
    std::vector<SummaryOperands> shown;
    for (size_t at = 0; at < GetSummaryCount(); ++at)
      shown.push_back(summaryOf(*this, at) ? summaryOf(*this, at)->GetOperands() : SummaryOperands());
    // A summary that stays as it is comes first. One of the same field becomes the wanted one, unless that is
    // shown already: equal ones are one field.
    const bool isShown = std::ranges::count(std::span(shown).first(place), operands) > 0;
    // Finished summaries are dropped after the test above, so indexes now count from the current
    // place and a finished one cannot be chosen again.
    shown.erase(shown.begin(), shown.begin() + ptrdiff_t(place));
    size_t present = size_t(std::ranges::find(shown, operands) - shown.begin());
    // If Count of Quantity is shown and Sum of Quantity wanted, the count is found as kin and
    // becomes the sum. If Sum and Maximum of Quantity are shown and the sum is wanted twice, the
    // second round finds the sum shown already. It inserts it once more, and the maximum is
    // removed at the end.
    if (present == shown.size() && !isShown)
      present = findToChange(shown, std::span<const SummaryOperands>(all).subspan(i),
                             [&](const SummaryOperands& one) { return one.field == operands.field; });
    present += place;
    if (present == GetSummaryCount()) {
      if (auto e = InsertSummarizedField(place++, wanted)) return e;
      continue;
    }
    RDSummaryFieldDefinition& summary = *summaryOf(*this, present);
    bool staysElsewhere = false;  // as an equal summary
    // Equal summaries share one field object, so changing it would also change the finished places
    // that show it. Take the sum of Quantity shown twice, with the sum and the maximum wanted. In
    // the second round the field at place 1 is also the one at place 0, so place 1 gets another
    // field and the sum at place 0 stays.
    for (size_t i = 0; i < place; ++i) staysElsewhere |= summaryOf(*this, i) == &summary;
    const bool changes = summary.GetOperands() != operands;
    if (changes && staysElsewhere) {
      FieldReference other;
      if (auto e = findOrMakeSummary(wanted, other)) return e;
      ReplaceSummary(*other, *GetCellAt(0)->GetObjectAt(present));
    } else if (changes) {
      // The type is noted first because the new operation may give values of another type, and the
      // formats are then fitted from the old one. The operation is set without an update so that
      // the type is worked out once, after all operands are in place.
      const FieldType before = formatTypeOf(summary);
      summary.SetSummaryOperation(operands.operation, /*update=*/false);
      summary.SetOperationParameter(operands.parameter);
      summary.SetSecondarySummarizedField(operands.second);
      summary.UpdateValueTypeAndNotify();
      FitFormatsOf(summary, before);
    }
    // This has to come before the swap, as present is the index of the changed summary only until
    // then.
    if (changes) widenForSummary(*this, present);
    if (present != place) SwapSummaries(place, present);
    ++place;
  }
  while (place < GetSummaryCount()) RemoveSummary(place);
  return 0;
}

ErrorCode RDCrossTabDefinition::ApplyDescription(const CrossTabDescription& description) {
  auto& crossTab = static_cast<RDCrossTabObject&>(GetGridObject());
  // The loading of groups and summaries dereferences the section, so there has to be one. A
  // failure further down returns with the earlier steps already applied. GridContentsCommand
  // answers that by restoring the state it kept, and InsertCrossTabCommand by dropping the new
  // object.
  if (!crossTab.GetSection()) return QMSetError(error::notSupported);
  std::vector<std::pair<RDGridGroup*, std::string>> aliases;  // of groups that were there before
  for (Axis axis : kAxes)
    if (auto e = applyGroups(axis, description.groups[axis], aliases)) return e;
  SetAliases(*this, aliases);
  if (auto e = applySummaries(description.summaries)) return e;
  crossTab.SetCellMargins(description.showCellMargins);
  for (Axis axis : kAxes) crossTab.SetGrandTotalColour(axis, description.grandTotalColour[axis]);
  // The layout comes after the groups, summaries and margins are final, and the cell sizes are
  // unified on its result.
  crossTab.Layout();
  crossTab.UnifyCellSizes();
  return 0;
}

// ---- Undo and the clipboard
//
//   groups      for rows, then columns: a word for their count, each group's described field
//   summaries   a word for their count; described field, operation, 0, flag [, second field], parameter
//   lists       rows, columns, cells: a word for their count, each one's own form
//   style       its own form

ErrorCode RDCrossTabDefinition::StoreContents(QMArchive& archive) {
  for (Axis axis : kAxes) {
    // This count leaves out the grand total, while the list counts further down include it. A side
    // with two groups writes 2 here and 3 there.
    if (auto e = archive.WriteWord(uint16_t(GetGroupCount(axis)))) return e;
    for (size_t i = 0; i < GetGroupCount(axis); ++i) {
      const RDFieldDefinition* field = GetGroupOptions(axis, i)->GetConditionField();
      if (!field) return QMSetError(error::notSupported);
      if (auto e = field->WriteEmbeddedDescription(archive)) return e;
    }
  }
  if (auto e = archive.WriteWord(uint16_t(GetSummaryCount()))) return e;
  for (size_t i = 0; i < GetSummaryCount(); ++i) {
    const RDSummaryFieldDefinition* summary = summaryOf(*this, i);
    if (!summary || !summary->GetSummarizedField()) return QMSetError(error::notSupported);
    const RDFieldDefinition* second = summary->GetSecondarySummarizedField();
    if (auto e = summary->GetSummarizedField()->WriteEmbeddedDescription(archive)) return e;
    if (auto e = archive.WriteWord(uint16_t(summary->GetSummaryOperation()))) return e;
    if (auto e = archive.WriteWord(0)) return e;
    if (auto e = archive.WriteBool(second != nullptr)) return e;
    if (auto e = second ? second->WriteEmbeddedDescription(archive) : 0) return e;
    if (auto e = archive.WriteWord(summary->GetOperationParameter())) return e;
  }
  for (Axis axis : kAxes) {
    if (auto e = archive.WriteWord(uint16_t(GetCount(axis)))) return e;
    for (size_t i = 0; i < GetCount(axis); ++i)
      if (auto e = GetAt(axis, i)->StoreToArchive(archive)) return e;
  }
  if (auto e = archive.WriteWord(uint16_t(GetCellCount()))) return e;
  for (size_t i = 0; i < GetCellCount(); ++i)
    if (auto e = GetCellAt(i)->StoreToArchive(archive)) return e;
  return 0;
}

ErrorCode RDCrossTabDefinition::LoadContents(QMArchive& archive, RDSection* section) {
  if (!section) return QMSetError(error::notSupported);
  RDFieldManager& fields = section->GetReportDefinition()->GetFieldManager();
  for (Axis axis : kAxes) {
    uint16_t count = 0;
    if (auto e = archive.ReadWord(count)) return e;
    // Adding a group would bring the grand total along, but a side that shows nothing else has a
    // count of 0 and never gets to AddGroup.
    if (auto e = AddGrandTotal(axis)) return e;
    for (; count > 0; --count) {
      RDFieldDefinition* field = nullptr;
      if (auto e = fields.ReadEmbeddedField(archive, field, section)) return e;
      if (!field) return QMSetError(error::notSupported);
      if (auto e = AddGroup(axis, *field)) return e;
    }
  }
  // The summaries have to be in before the cells are read, so that each cell already has its
  // objects when it loads its own form.
  if (auto e = readSummaries(archive, *section)) return e;

  const auto readAll = [&](size_t present, auto read) -> ErrorCode {
    uint16_t count = 0;
    if (auto e = archive.ReadWord(count)) return e;
    // The stored forms are read into objects that exist by now, so their numbers must agree or the
    // reader would lose its place in the archive. This is also why the definition has to be empty
    // at the start: with one group there already, two loaded ones make a count of 4 against a
    // stored 3, and loading fails.
    if (count != present) return QMSetError(error::notSupported);
    for (size_t i = 0; i < present; ++i)
      if (auto e = read(i)) return e;
    return 0;
  };
  for (Axis axis : kAxes)
    if (auto e = readAll(GetCount(axis),
                         [&](size_t i) { return GetAt(axis, i)->LoadFromArchive(archive, section); }))
      return e;
  return readAll(GetCellCount(), [&](size_t i) { return GetCellAt(i)->LoadFromArchive(archive, section); });
}

ErrorCode RDCrossTabDefinition::readSummaries(QMArchive& archive, RDSection& section) {
  RDFieldManager& fields = section.GetReportDefinition()->GetFieldManager();
  uint16_t count = 0;
  if (auto e = archive.ReadWord(count)) return e;
  for (; count > 0; --count) {
    RDFieldDefinition *field = nullptr, *second = nullptr;
    uint16_t operation = 0, unused = 0, hasSecond = 0, parameter = 0;
    if (auto e = fields.ReadEmbeddedField(archive, field, &section)) return e;
    // Nothing shows the field yet, so this reference holds it while the rest of the entry is read
    // and until the summary made of it is inserted.
    const FieldReference untilShown(nullptr, field, CountedAs::Hold);
    if (auto e = archive.ReadWord(operation)) return e;
    if (auto e = archive.ReadWord(unused)) return e;
    if (auto e = archive.ReadWord(hasSecond)) return e;
    if (auto e = hasSecond ? fields.ReadEmbeddedField(archive, second, &section) : 0) return e;
    if (auto e = archive.ReadWord(parameter)) return e;
    // The number from the archive is checked before it is cast to the enumeration, so an unknown
    // operation ends the loading instead of reaching a summary.
    if (!field || !isSummaryOperation(operation)) return QMSetError(error::notSupported);
    if (auto e = InsertSummarizedField(SIZE_MAX, {field, VRSummaryType(operation), parameter, second}))
      return e;
  }
  return 0;
}

ErrorCode RDCrossTabDefinition::StoreToArchive(QMArchive& archive) {
  if (auto e = StoreContents(archive)) return e;
  return style_->StoreToArchive(archive);
}

ErrorCode RDCrossTabDefinition::LoadFromArchive(QMArchive& archive, RDSection* section) {
  if (auto e = LoadContents(archive, section)) return e;
  // The style is read into a new object and replaces the present one only when that succeeds, so
  // style_ never holds a half-read style.
  auto style = std::make_unique<RDCrossTabStyle>();
  if (auto e = style->LoadFromArchive(archive)) return e;
  style_ = std::move(style);
  return 0;
}

}  // namespace vr
