// Formulas, compared with those of the last run. Each belongs to the level at which it is evaluated. When one
// of a level has changed, all of the level are placed anew and evaluated again.
#include "database/access/read/read_buffers.h"
#include "engine/analysis/reading_selection.h"
#include "engine/analysis/run.h"
#include "engine/analysis/value_formulas.h"
#include "formula/variables/variable.h"
#include "platform/base/enum_size.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/fields/formula_field.h"
#include "report/fields/used_fields.h"

namespace vr {
namespace {

constexpr EvaluationLevel kFormulaLevels[] = {EvaluationLevel::BeforeReading, EvaluationLevel::WhileReading,
                                              EvaluationLevel::WhilePrinting};

constexpr Change changeOfLevel(EvaluationLevel level) {
  constexpr Change kChanges[] = {Change::BeforeReadingFormulas, Change::WhileReadingFormulas,
                                 Change::WhilePrintingFormulas};
  static_assert(std::size(kChanges) == enumSize<EvaluationLevel>());
  return kChanges[size_t(level)];
}

bool setsVariable(const RDFormulaFieldDefinition& formula, bool (FLFormulaVariable::*isUsed)() const) {
  return std::ranges::any_of(formula.GetCompiled().variables, [&](const auto& variable) {
    return variable->GetScope() != FLScope::Local && (variable.get()->*isUsed)();
  });
}

// Whether a formula may share variables with others. One that is not compiled yet may.
bool sharesVariables(const RDFormulaFieldDefinition& formula) {
  return !formula.IsCompiled() || CompiledCopy(&formula).UsesSharedVariables();
}

}  // namespace

EvaluationLevel DSReportAnalysis::GetLevelOf(const RDFieldDefinition& field) const {
  return deferred_.contains(&field) ? EvaluationLevel::WhilePrinting : field.GetEvaluationLevel();
}

// The first level at which a formula that shares variables has come, changed or gone. All that shares some
// from there on may have other values.
std::optional<EvaluationLevel> DSReportAnalysis::findOtherVariables() const {
  for (EvaluationLevel level : {EvaluationLevel::BeforeReading, EvaluationLevel::WhileReading}) {
    const ItemList<DSFormulaAssociationItem>& items = formulas_[size_t(level)];
    auto belongs = [&](const RDFormulaFieldDefinition* formula) {
      return formula && GetLevelOf(*formula) == level && report_->GetUsedFields()->Contains(formula);
    };
    auto isOther = [&](const auto& item) {
      const RDFormulaFieldDefinition* formula = AsValueFormula(item->GetField());
      const bool isSame = belongs(formula) && item->compiledCopy.Matches(formula);
      return !isSame && (item->compiledCopy.UsesSharedVariables() || (formula && sharesVariables(*formula)));
    };
    const bool isAnyOther =
        std::ranges::any_of(items, isOther) || std::ranges::any_of(unstoredFormulas_, [&](const auto& item) {
          return item->evaluationLevel == level && isOther(item);
        });
    const bool isAnyNew = std::ranges::any_of(fieldsInUse(FieldKind::Formula), [&](RDFieldDefinition* field) {
      const RDFormulaFieldDefinition* formula = AsValueFormula(field);
      return belongs(formula) && sharesVariables(*formula) && !FindRefersTo(items, formula) &&
             !lacksOnlyValueOf(*formula);
    });
    if (isAnyOther || isAnyNew) return level;
  }
  return {};
}

// Whether it is a formula of before reading that the report's older file had, though not its value.
bool DSReportAnalysis::lacksOnlyValueOf(const RDFormulaFieldDefinition& formula) const {
  if (GetLevelOf(formula) != EvaluationLevel::BeforeReading) return false;
  const DSFormulaAssociationItem* item = FindRefersTo(unstoredFormulas_, &formula);
  return item && item->compiledCopy.Matches(&formula);
}

// Drops the formulas that are no longer needed. The others keep their places in the records, and the values
// of the dropped ones stay where they are. A formula goes though something still counts it, as what the last
// run remembers of a chart does: records that are read from now on may lack its values.
void DSReportAnalysis::dropFormulas(Run& run) {
  for (EvaluationLevel level : kFormulaLevels)
    std::erase_if(formulas_[size_t(level)], [&](auto& item) {
      const RDFormulaFieldDefinition* formula = AsValueFormula(item->GetField());
      if (formula && GetLevelOf(*formula) == level && report_->GetUsedFields()->Contains(formula))
        return false;
      if (!item->GetField() || sharesVariables(*item->GetField())) run.changes.Add(changeOfLevel(level));
      return true;
    });
}

ErrorCode DSReportAnalysis::compareFormulas(Run& run) {
  std::vector<RDFormulaFieldDefinition*> formulas;
  for (RDFieldDefinition* field : fieldsInUse(FieldKind::Formula))
    if (RDFormulaFieldDefinition* formula = AsValueFormula(field)) formulas.push_back(formula);
  if (const std::optional<EvaluationLevel> first = findOtherVariables()) {
    run.variablesDiffer = true;
    for (const RDFormulaFieldDefinition* formula : formulas)
      if (const EvaluationLevel level = GetLevelOf(*formula);
          level >= *first && level != EvaluationLevel::WhilePrinting && sharesVariables(*formula))
        run.formulas.Add(*formula);
  }
  // Reading has handed on to the pages only the variables that they used then. So a variable that is new to
  // them needs another reading.
  std::vector<CompiledCopy> onPages;
  for (const auto& item : formulas_[size_t(EvaluationLevel::WhilePrinting)])
    onPages.push_back(item->compiledCopy);
  const auto isNewToPages = [&](const auto& variable) {
    return variable->GetScope() != FLScope::Local && variable->IsUsedWhileReading() &&
           std::ranges::none_of(onPages,
                                [&](const CompiledCopy& copy) { return copy.UsesVariable(*variable); });
  };
  dropFormulas(run);

  // A text that a formula only reads or joins stays the same in any order of texts. And what formulas have
  // counted cannot be counted again where a selection by it has left out records.
  for (const EvaluationLevel level : {EvaluationLevel::BeforeReading, EvaluationLevel::WhileReading}) {
    FieldCollector fields;
    for (RDFormulaFieldDefinition* formula : formulas)
      if (GetLevelOf(*formula) == level) formula->EnumerateFields(fields, {});
    if (CompareTexts(fields) && !SelectsByVariables(*report_)) run.restsOnTextOrder(changeOfLevel(level));
  }

  bool lacksValues = false;
  for (RDFormulaFieldDefinition* formula : formulas) {
    const EvaluationLevel level = GetLevelOf(*formula);
    if (DSFormulaAssociationItem* item = FindRefersTo(formulas_[size_t(level)], formula)) {
      item->changed = false;
      if (item->compiledCopy.Matches(formula) && !run.ComparesOtherwise(*formula)) continue;
    } else if (lacksOnlyValueOf(*formula) && !run.ComparesOtherwise(*formula)) {
      lacksValues = true;
      continue;
    }
    run.formulas.Add(*formula);
    if (level == EvaluationLevel::BeforeReading &&
        setsVariable(*formula, &FLFormulaVariable::IsUsedWhileReading))
      run.changes.Add(Change::WhileReadingFormulas);
    if (level != EvaluationLevel::WhilePrinting &&
        setsVariable(*formula, &FLFormulaVariable::IsUsedWhilePrinting))
      run.changes.Add(Change::WhilePrintingFormulas);
    if (level == EvaluationLevel::WhilePrinting &&
        std::ranges::any_of(formula->GetCompiled().variables, isNewToPages))
      run.changes.Add(Change::WhileReadingFormulas);
  }
  for (const RDFormulaFieldDefinition* formula : formulas)
    if (run.formulas.Affect(formula)) run.changes.Add(changeOfLevel(GetLevelOf(*formula)));

  // Formulas that keep state (not IsEmpty) are evaluated only with all others, from the first record on. So
  // are those that set variables, which pages begin with: the ones that have gone have left theirs behind.
  const auto evaluatesWithAll = [&](const RDFormulaFieldDefinition* formula) {
    const EvaluationLevel level = GetLevelOf(*formula);
    return (level == EvaluationLevel::BeforeReading && !formula->IsEmpty()) ||
           (level == EvaluationLevel::WhileReading &&
            setsVariable(*formula, &FLFormulaVariable::IsUsedWhilePrinting));
  };
  if (run.variablesDiffer ||
      (run.changes.Has(Change::BeforeReadingFormulas) && std::ranges::any_of(formulas, evaluatesWithAll)))
    run.changes.Add(Change::WhileReadingFormulas);
  if (lacksValues)
    run.changes.Add(Change::BeforeReadingFormulas);  // Data sources evaluate them by themselves.
  // The numbers of these groups lie in the records before the values of the formulas.
  if (report_->GetGroupsInOriginalOrder().size() != groupNumbers_.size())
    run.changes.Add(Change::WhileReadingFormulas);

  for (EvaluationLevel level : kFormulaLevels)
    if (run.changes.Has(changeOfLevel(level)))
      if (auto e = layOutFormulas(level)) return e;
  listSectionFormulas(run);
  return 0;
}

// The numbers of groups stand before the values of formulas.
void DSReportAnalysis::placeGroupNumbers(size_t groups) {
  groupNumbers_.clear();
  for (size_t i = 0; i < groups; ++i) {
    const size_t offset = (layout_.whileReadingFormulas + 7) / 8 + i * sizeof(uint32_t);
    groupNumbers_.push_back({uint16_t(offset), uint16_t(i), sizeof(uint32_t), FieldType::Int32u, true});
  }
}

// The longest texts share the room of a record that is too small for all.
void DSReportAnalysis::measureFormulas(const std::vector<DSFormulaAssociationItem*>& inOrder,
                                       size_t firstOffset) {
  std::vector<uint16_t*> texts;
  size_t used = firstOffset;
  for (DSFormulaAssociationItem* item : inOrder) {
    item->room = RoomFor(*item->GetTarget());
    if (item->GetTarget()->GetValueType() == FieldType::String)
      texts.push_back(&item->room);
    else
      used += item->room;
  }
  DBShareTextRoom(std::move(texts), UINT16_MAX - std::min<size_t>(used, UINT16_MAX));
}

// Gives the formulas of a level their places in the records. Formulas that are evaluated while printing keep
// no values there.
ErrorCode DSReportAnalysis::layOutFormulas(EvaluationLevel level) {
  std::vector<RDFormulaFieldDefinition*> formulas;
  FieldCollector taken;
  for (RDFieldDefinition* field : fieldsInUse(FieldKind::Formula))
    AppendInOrder(
        field, [&](const RDFormulaFieldDefinition& formula) { return GetLevelOf(formula) == level; }, taken,
        formulas);

  size_t bit = 0;
  if (level == EvaluationLevel::WhileReading) {
    bit = report_->GetGroupsInOriginalOrder().size();
    layout_.whileReadingFormulas = uint16_t(formulas.size() + bit);
    placeGroupNumbers(bit);
  }
  size_t offset = (formulas.size() + bit + 7) / 8 + bit * sizeof(uint32_t);
  ItemList<DSFormulaAssociationItem> items;
  std::vector<DSFormulaAssociationItem*> kept;
  for (RDFormulaFieldDefinition* formula : formulas) {
    items.push_back(std::make_unique<DSFormulaAssociationItem>(formula, 0, 0, level));
    if (level != EvaluationLevel::WhilePrinting) kept.push_back(items.back().get());
  }
  measureFormulas(kept, offset);
  for (DSFormulaAssociationItem* item : kept) {
    item->recordOffset = uint16_t(offset);
    item->nullBitIndex = uint16_t(bit++);
    offset += item->room;
    if (offset > UINT16_MAX) return QMSetError(error::fieldNotInRecord);
  }
  formulas_[size_t(level)] = std::move(items);
  if (level == EvaluationLevel::WhileReading) layout_.whileReadingLength = uint16_t(offset);
  if (level != EvaluationLevel::BeforeReading) return 0;
  layout_.beforeReadingFormulas = uint16_t(bit);
  layout_.beforeReadingLength = uint16_t(offset);
  return 0;
}

// ---- Sections

// A formula that keeps state is evaluated once in an area, with the first section that needs it.
void DSReportAnalysis::listSectionFormulas(Run& run) {
  constexpr FieldWalk kShown{.formatFormulas = true};
  auto needsSection = [&](const RDFormulaFieldDefinition& formula) {
    return formula.GetFormulaKind() == FLFormulaKind::Named && !formula.IsEmpty();  // It keeps state.
  };
  ItemList<DSFormulaAssociationItem>& formulas = formulas_[size_t(EvaluationLevel::WhilePrinting)];
  for (auto& item : formulas) item->onDemand = true;

  ItemList<DSSectionAssociationItem> sections;
  const RDArea* area = nullptr;
  FieldCollector shown, taken;
  for (RDSection* section : report_->GetSections()) {
    if (std::exchange(area, section->GetArea()) != section->GetArea()) {
      shown = taken = {};
      section->GetArea()->GetOptions().GetUsedFields(shown, kShown);
    }
    section->VisitUsedFields(shown, kShown);
    std::vector<RDFormulaFieldDefinition*> inOrder;
    for (RDFieldDefinition* field : shown)
      AppendInOrder(
          field,
          [&](const RDFormulaFieldDefinition& formula) {
            return GetLevelOf(formula) == EvaluationLevel::WhilePrinting;
          },
          taken, inOrder);
    std::vector<DSFormulaAssociationItem*> items;
    for (RDFormulaFieldDefinition* formula : inOrder)
      if (DSFormulaAssociationItem* item =
              needsSection(*formula) ? FindRefersTo(formulas, formula) : nullptr) {
        item->onDemand = false;
        items.push_back(item);
      }
    if (!items.empty())
      sections.push_back(std::make_unique<DSSectionAssociationItem>(*section, std::move(items)));
  }
  auto isSame = [](const auto& before, const auto& now) {
    return before->GetSection() == now->GetSection() && before->GetItems() == now->GetItems();
  };
  // With new formulas all items are new.
  if (!run.changes.Has(Change::WhilePrintingFormulas) && !std::ranges::equal(sections_, sections, isSame))
    run.changes.Add(Change::SectionFormulas);
  sections_ = std::move(sections);
}

const DSSectionAssociationItem* DSReportAnalysis::GetSectionFormulas(const RDSection& section) const {
  return FindRefersTo(sections_, &section);
}

}  // namespace vr
