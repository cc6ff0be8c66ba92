/*
 * Composes the texts of a chart from the grid that it shows. The grid's kind decides how its names
 * are gathered into one set of words; the texts are then built from those words and the traits of
 * the chart type, and each replaces only a text that is still marked as default. Nothing happens
 * for an incomplete grid, and the code relies on that: a complete cross-tab grid has both its
 * cross-tab and its summary, so neither is tested for null later.
 */
#include "charts/data/default_titles.h"

#include "charts/chart/chart_style_settings.h"
#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/detail_value_grid.h"
#include "charts/data/olap_value_grid.h"
#include "engine/grids/object/cross_tab_object.h"
#include "framework/app/message.h"
#include "olap/grid/olap_grid_object.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

// The words of the titles. Without a value there are no titles but those that each kind of chart has.
struct ChartWords {
  std::optional<std::string> value;
  std::string first;                  // condition
  std::optional<std::string> second;  // one that divides the first
  bool valueAlone = false;            // The title does not name the conditions.

  // With "Country" first and "City" second, both go into one message; without a second, "Country"
  // comes back alone. A message that cannot be formatted gives an empty text.
  std::string Conditions() const {
    return second ? QMFormatMessage(textId::twoNames, first, *second).value_or("") : first;
  }
};

std::string nameOf(const RDFieldDefinition* field) {
  return field ? field->GetName() : std::string();
}

// A `plain` title names only the field, "Amount", and not its summary, "Sum of Amount".
std::string titleOf(const RDStandardValueGridDefinition& grid, size_t summary, bool plain) {
  const RDSummaryFieldDefinition* field = grid.GetSummaryField(summary);
  return field ? field->GetShortNameFor(plain) : std::string();
}

ChartWords wordsOf(const RDStandardValueGridDefinition& grid, bool plain) {
  if (!grid.GetSummaryCount()) return {};  // The grid's groups have gone.
  // Only the first summary names the value, however many the grid has.
  ChartWords words{titleOf(grid, 0, plain), nameOf(grid.GetConditionField(0))};
  if (grid.GetConditionCount() > 1) words.second = nameOf(grid.GetConditionField(1));
  return words;
}

// GetLayoutMode has settled which side leads. The second name comes from the other side's
// outermost group, or else from the next group of the same side: RowsByColumns takes column group
// 0, plain Rows takes row group 1. It stays unset if there is no such group or the grid is not
// subdivided.
ChartWords wordsOfCrossTab(const RDCrossTabValueGridDefinition& grid) {
  const RDCrossTabDefinition& crossTab = grid.GetCrossTabObject()->GetDefinition();
  const GridLayout layout = grid.GetLayoutMode();
  const bool byRows = layout == GridLayout::Rows || layout == GridLayout::RowsByColumns;
  const bool bothSides = layout == GridLayout::RowsByColumns || layout == GridLayout::ColumnsByRows;
  const Axis side = byRows ? Axis::Rows : Axis::Columns, otherSide = byRows ? Axis::Columns : Axis::Rows;
  auto nameOn = [&](Axis axis, size_t group) {
    const RDGroupOptions* options = crossTab.GetGroupOptions(axis, group);
    return nameOf(options ? options->GetConditionField() : nullptr);
  };

  ChartWords words{grid.GetSummarizedField()->GetShortNameFor(false), nameOn(side, 0)};
  const Axis secondSide = bothSides ? otherSide : side;
  const size_t second = bothSides ? 0 : 1;
  if (grid.IsSubdivided() && second < crossTab.GetGroupCount(secondSide))
    words.second = nameOn(secondSide, second);
  return words;
}

// The values are those of the members of all other dimensions, but for members that stand for all of theirs.
ChartWords wordsOfOlapGrid(const RDOlapValueGridDefinition& grid) {
  ChartWords words{.first = grid.GetDimensionNames()[0]};
  if (grid.GetConditionCount() > 1) words.second = grid.GetDimensionNames()[1];
  // Members are joined in the order in which they come: "2004" and then "Canada" give "2004,
  // Canada".
  const auto add = [&](std::string_view member, std::string_view dimension) {
    if (member.empty() || member == dimension) return;
    words.value = words.value ? *words.value + ", " + std::string(member) : std::string(member);
  };
  // The value is still unset here, so `title` falls back to the conditions alone.
  if (!grid.GetOlapGridObject()) return words;
  for (const auto& slice : grid.GetOlapGridObject()->GetDefinition().GetSlices())
    if (!slice->IsFieldDriven()) {
      const std::string_view path = slice->GetMemberName();
      // Only the last part of the path is named: "World\Europe\France" gives "France". Without a
      // backslash, rfind returns npos, and npos + 1 wraps to 0, which keeps the whole name.
      add(path.substr(path.rfind('\\') + 1), slice->GetDimensionName());
    }
  // Names and conditions are read with the same index, so the two lists must run in parallel.
  for (size_t i = 0; i < grid.GetMemberNames().size(); ++i)
    add(grid.GetMemberNames()[i], grid.GetDimensionConditions()[i]->GetDimensionName());
  return words;
}

// Only a single value is named.
ChartWords wordsOfDetails(const RDDetailValueGridDefinition& grid) {
  if (grid.GetSummaryCount() != 1 || grid.IsForAllRecords()) return {};
  if (grid.IsForEachRecord()) return {titleOf(grid, 0, true), resourceText(textId::recordsWord)};
  // A value that is not summarized goes by its field, "Amount", and its title leaves out the
  // conditions. They stay in the words all the same, because the title of the groups still needs
  // them.
  ChartWords words = wordsOf(grid, !grid.IsSummarized(0));
  words.valueAlone = !grid.IsSummarized(0);
  return words;
}

class DefaultTitles {
 public:
  DefaultTitles(ChartStyleSettings& style, const RDValueGridDefinitionBase& grid)
      : style_(style), types_(style.types), type_(findChartType(types_.type)), grid_(grid) {}

  void Make() {
    const auto* details = dynamic_cast<const RDDetailValueGridDefinition*>(&grid_);
    const auto* crossTab = dynamic_cast<const RDCrossTabValueGridDefinition*>(&grid_);
    // While the cross-tab has no groups, the titles wait.
    const bool waits = crossTab && !crossTab->GetCrossTabObject()->GetGroupCount();
    // A waiting cross-tab fills in only the value, which is enough for the data title. The chart's
    // title and that of the groups are then left as they are, not emptied.
    ChartWords words;
    if (crossTab && !waits)
      words = wordsOfCrossTab(*crossTab);
    else if (waits)
      words.value = crossTab->GetSummarizedField()->GetShortNameFor(false);
    else if (details)
      words = wordsOfDetails(*details);
    else if (grid_.GetKind() == ValueGridKind::Olap)
      words = wordsOfOlapGrid(static_cast<const RDOlapValueGridDefinition&>(grid_));
    else if (grid_.GetKind() == ValueGridKind::Group)
      words = wordsOf(static_cast<const RDStandardValueGridDefinition&>(grid_), false);

    if (!waits) set(ChartText::Title, title(words));
    set(ChartText::Subtitle, subtitle());
    set(ChartText::Footnote, details ? footnote(*details) : "");
    if (!waits) set(ChartText::GroupsTitle, details ? groupsOfDetails(*details, words) : groups(words));
    set(ChartText::DataTitle, details ? dataOfDetails(*details, words) : data(words));
    // Only a 3D chart names the second condition here. For any other the text is cleared, which
    // needs no words and so is done even while the cross-tab waits.
    if (!waits || !types_.IsThreeD())
      set(ChartText::SeriesTitle, types_.IsThreeD() ? words.second.value_or("") : "");
  }

 private:
  ChartPoints points() const { return type_ ? type_->points : ChartPoints::None; }
  bool showsPoints() const { return points() == ChartPoints::Measures; }

  void set(ChartText which, std::string text) {
    if (style_.title(which).isDefault) style_.SetTitle(which, std::move(text));
  }

  // The special cases come first. A detail grid for all records speaks of subtotals or, at
  // placement level 0, of grand totals; next comes a title that the chart type brings along, for
  // detail grids only. What is left needs a value, and no value means an empty title.
  std::string title(const ChartWords& words) const {
    if (grid_.GetKind() == ValueGridKind::Olap && !words.value) return words.Conditions();
    if (grid_.GetKind() == ValueGridKind::Detail) {
      if (static_cast<const RDDetailValueGridDefinition&>(grid_).IsForAllRecords())
        return resourceText(grid_.GetPlacementLevel() ? textId::showingSubtotals
                                                      : textId::showingGrandTotals);
      if (type_ && type_->title) return resourceText(type_->title);
    }
    if (!words.value) return {};
    return words.valueAlone
               ? *words.value
               : QMFormatMessage(textId::nameByName, *words.value, words.Conditions()).value_or("");
  }

  // A chart of a group names it; "@" and the field stand for the group's value, which only the drawings know.
  // `groupTitleOf` in chart_data.cpp puts it there, and names the same groups.
  std::string subtitle() const {
    // Levels count from 1 and area pairs from 0, so level 1 asks for pair 0. Level 0 is the whole
    // report and has no subtitle.
    const uint16_t level = grid_.GetShownLevel();
    const RDGroupAreaPair* group =
        level ? grid_.GetReportDefinition().GetGroupAreaPair(uint16_t(level - 1)) : nullptr;
    const RDFieldDefinition* field = group ? group->GetGroupOptions().GetConditionField() : nullptr;
    if (!field || group->GetGroupOptions().GetSortDirection() == vrSpecifiedOrder ||
        field->GetValueType() != FieldType::String)
      return {};
    return resourceText(textId::forGroup) + "@" + field->GetName();
  }

  // The note names the third summary, so a grid with two has none.
  std::string footnote(const RDDetailValueGridDefinition& grid) const {
    if (!grid.IsOnChange() || grid.GetSummaryCount() < 3 || !type_ || !type_->footnote) return {};
    return resourceText(type_->footnote) + titleOf(grid, 2, !grid.IsSummarized(2));
  }

  // On a 3D chart the second condition has gone to the series title, so only the first is named
  // here.
  std::string groups(const ChartWords& words) const {
    return types_.IsThreeD() ? words.first : words.Conditions();
  }
  std::string groupsOfDetails(const RDDetailValueGridDefinition& grid, const ChartWords& words) const {
    return showsPoints() && (words.value || grid.IsOnChange()) ? titleOf(grid, 0, !grid.IsSummarized(0))
                                                               : groups(words);
  }

  std::string data(const ChartWords& words) const {
    return types_.HasAxes() || types_.IsThreeD() ? words.value.value_or("") : "";
  }
  // Where the points are measures, `groupsOfDetails` names the first summary and this names the
  // second. With only one summary the text is empty.
  std::string dataOfDetails(const RDDetailValueGridDefinition& grid, const ChartWords& words) const {
    if (points() == ChartPoints::None) return data(words);
    return showsPoints() && grid.IsOnChange() && grid.GetSummaryCount() > 1
               ? titleOf(grid, 1, !grid.IsSummarized(1))
               : "";
  }

  ChartStyleSettings& style_;
  const ChartTypes types_;
  const ChartTypeRow* const type_;  // null for an unlisted type
  const RDValueGridDefinitionBase& grid_;
};

}  // namespace

void updateDefaultTitles(ChartStyleSettings& style, const RDValueGridDefinitionBase& grid) {
  if (grid.IsComplete()) DefaultTitles(style, grid).Make();
}

}  // namespace vr
