// A chart or a map of an OLAP grid shows the members of one or two dimensions, from one generation of each.
// Of every other dimension on the rows or columns it shows one member. So each number is one of the grid's
// cells; where that is empty, it is 0. Members are told apart by their names, which a cube makes unique:
// "France Paris", "USA Paris".
#include "charts/data/olap_value_grid.h"
#include "charts/values/analysis_grid.h"
#include "engine/totals/value_grid_fill.h"
#include "engine/value_grids/node_text.h"
#include "olap/grid/olap_grid_object.h"
#include "olap/values/grid_values.h"

namespace vr {
namespace {

class OlapFill {
 public:
  OlapFill(const RDOlapValueGridDefinition& definition, DSValueGrid& values)
      : definition_(definition),
        grid_(definition.GetOlapGridObject()->GetDefinition()),
        values_(values),
        shown_{definition.GetShownDimension(0), definition.GetShownDimension(1)} {}

  ErrorCode Fill(DSAnalysisGrid& chart) const {
    if (!shown_[0]) return 0;
    const std::vector<Line> columns = listLines(Axis::Columns);
    for (const Line& row : listLines(Axis::Rows))
      for (const Line& column : columns) {
        // Either the row or the column names the member, and the other's text is empty.
        const size_t group = chart.FindOrAddGroup(row.members[0] + column.members[0]);
        const size_t series = chart.FindOrAddSeries(row.members[1] + column.members[1]);
        constexpr double kEmpty = 0;
        const DSGridCell* cell = row.node->FindCell(column.node->GetIndex());
        const void* number = &kEmpty;
        if (auto e = cell ? cell->GetValue(*grid_.GetSummaryField(0), number) : ErrorCode()) return e;
        chart.AddTyped(group, series, number, FieldType::Number);
      }
    return 0;
  }

 private:
  struct Line {  // a row or column of the grid
    const DSGridNode* node;
    std::array<std::string, 2> members;  // of the shown dimensions, where they stand on this side
  };

  std::vector<Line> listLines(Axis axis) const {
    std::vector<Line> lines;
    for (uint32_t i = 0; i < values_.GetCount(axis); ++i)
      if (Line line{&values_.GetNode(axis, i), {}}; !line.node->isSpanning && takeMembers(line))
        lines.push_back(line);
    return lines;
  }

  // Answers false if the chart shows another member of one of the dimensions.
  bool takeMembers(Line& line) const {
    const Axis axis = line.node->GetAxis();
    for (size_t place = 0; place < grid_.GetDimensionCount(axis); ++place) {
      const DSGridNode* member = line.node;
      while (member && grid_.GetDimensionOf(axis, member->GetLevel()) != place) member = member->GetParent();
      if (!member) return false;
      const std::string name = TextOfNode(*member);
      const auto shown = std::ranges::find_if(shown_, [&](const auto& dimension) {
        return dimension && dimension->axis == axis && dimension->place == place;
      });
      if (shown == shown_.end()) {
        if (name != wantedMember(grid_.GetDimension(axis, place)->dimension)) return false;
      } else if (member->GetLevel() == (*shown)->level) {
        line.members[size_t(shown - shown_.begin())] = name;
      } else {
        return false;
      }
    }
    return true;
  }

  std::string_view wantedMember(std::string_view dimension) const {
    const auto& conditions = definition_.GetDimensionConditions();
    for (size_t i = 0; i < conditions.size(); ++i)
      if (conditions[i]->GetDimensionName() == dimension) return definition_.GetMemberNames()[i];
    return {};
  }

  const RDOlapValueGridDefinition& definition_;
  const RDOlapGridDefinition& grid_;
  DSValueGrid& values_;
  std::array<std::optional<RDOlapValueGridDefinition::ShownDimension>, 2> shown_;
};

}  // namespace

ErrorCode FillValueGridFromOlapGrid(DSRecordReader& reader, const RDOlapValueGridDefinition& definition,
                                    DSAnalysisGrid& grid) {
  const GridLayout layout = definition.GetLayoutMode();
  if (!definition.GetOlapGridObject() || layout < GridLayout::Rows || layout > GridLayout::ColumnsByRows)
    return QMSetError(error::notSupported);
  Ref<DSValueGrid> values;
  if (auto e = GetOlapGridValues(reader, *definition.GetOlapGridObject(), values); e || !values) return e;
  return OlapFill(definition, *values).Fill(grid);
}

}  // namespace vr
