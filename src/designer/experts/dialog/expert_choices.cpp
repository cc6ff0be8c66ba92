/*
 * Copies what has been chosen in the settings into plain values, texts and pointers, so that two
 * copies taken at different times can be compared member by member. The constructor does it in one
 * pass. It gathers the content of the sections first, the groups' included, and reads their texts
 * and pictures at the end. Lists are compared by position, so the order in which things are stored
 * here is part of the comparison.
 */
#include "designer/experts/dialog/expert_choices.h"

#include "report/definition/report_definition.h"
#include "report/definition/selection_editor.h"
#include "report/fields/formula_field.h"
#include "report/text/text_object.h"

namespace vr {

// What cannot be described counts as unchanged.
ExpertChoices::ExpertChoices(const ReportExpertInfo& settings)
    : hasChart_(settings.chart.IsWanted()),
      label_(settings.labelLayout),
      style_(settings.styleIndex),
      title_(settings.title) {
  std::vector<const ExpertSectionContent*> contents = {&settings.reportHeaderContent,
                                                       &settings.pageHeaderContent, &settings.detailContent};
  for (const FieldReference& field : settings.fields) fields_.push_back(field.get());
  for (auto& group : settings.groups) {
    Group& kept = groups_.emplace_back(Group{.shown = group->shown});
    static_cast<void>(kept.options.StoreOptions(group->options));
    for (auto& summary : group->summaries) {
      kept.summaries.push_back(summary->GetSummary());
      kept.sorts.push_back(summary->sortDirection);
    }
    contents.push_back(&group->content);
  }
  static_cast<void>(settings.crossTab.ApplyTo(crossTab_));
  if (settings.subreport) {
    // The subreport is told by its address alone, and changes to it only by whether there are
    // some.
    subreport_ = settings.subreport->GetSubreportDocument();
    changesSubreport_ = settings.subreport->changes != nullptr;
  } else if (settings.snapshot) {
    subreport_ = settings.snapshot->subreportDocument;
  }
  for (const auto& [which, formula] :
       {std::pair(SelectionEditor::Records, &RDReportDefinition::GetRecordSelectionFormula),
        std::pair(SelectionEditor::Groups, &RDReportDefinition::GetGroupSelectionFormula)})
    texts_.push_back(settings.selection  ? settings.selection->GetText(which)
                     : settings.document ? (settings.GetReportDefinition().*formula)()->GetFormulaText()
                                         : "");
  for (const ExpertSectionContent* content : contents) {
    if (content->HasText()) texts_.push_back(content->text->GetText());
    // A picture is stored even for a section without text, so the count depends on the groups
    // alone: with two groups there are 3 + 2 + 1 = 6, the logo being the last.
    pictures_.push_back(content->picture);
  }
  pictures_.push_back(settings.logoPicture);
}

}  // namespace vr
