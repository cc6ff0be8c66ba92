/*
 * Presents a cube as one flat table: text columns for each dimension and its generations, and a
 * last column with the value. columnsOf sets the columns and their order, on which the table, the
 * field descriptions and the rows all rely. For the rows, CubeRows turns the selections in the
 * fields into one Axis per dimension that is read, cuts the axes to their best members where
 * asked, reads the values in one request, and writes a row for each combination of members.
 * Dimensions of which no column is read get no axis.
 */
#include "plugins/olap/x2oesbse/cube_table.h"

#include <algorithm>
#include <set>

#include "framework/base/text.h"
#include "plugins/database/common/cells/failure.h"
#include "report/needs/olap_member_api.h"

namespace vr::olap_server {

using cells::Cell;
using cells::Failure;

namespace {

constexpr uint16_t kMemberTextLength = 256;
// Checked against the product of the axes' sizes, before the values of the rows are read.
constexpr size_t kMostRows = 20'000'000;

// The words of a field's description (DriverFieldRecord). The trailing one names a column's generation.
enum LeadingWord { IsDimension, TopCount, BottomCount };

const FieldDescription* findField(const TableDescription& description, const std::string& column) {
  const auto found = std::ranges::find(description.fields, lowerText(column),
                                       [](const FieldDescription& field) { return lowerText(field.name); });
  return found == description.fields.end() ? nullptr : &*found;
}

// A dimension that is read.
struct Axis {
  uint32_t dimension = 0;
  std::vector<ShownMember> members;
  uint16_t top = 0, bottom = 0;  // So many members are wanted of each end; 0 and 0 for all.

  // A shown member can stand for several members of the cube, such as a series to date, and
  // valueOf needs the values of each.
  std::vector<MemberIndex> all() const {
    std::vector<MemberIndex> all;
    for (const ShownMember& member : members)
      all.insert(all.end(), member.members.begin(), member.members.end());
    return all;
  }
};

class CubeRows {
 public:
  // Keeps references to the outline and options and pointers into the description, so all three
  // must outlive it. fields_ runs parallel to columns_ and must be complete before axisOf reads
  // it.
  CubeRows(const Outline& outline, const TableDescription& description, const SQLOpenOptions& options)
      : outline_(outline), options_(options), columns_(columnsOf(outline)) {
    for (const CubeColumn& column : columns_) {
      const FieldDescription* field = findField(description, column.name);
      fields_.push_back(field && (field->inRecord || field->inKeys) ? field : nullptr);
    }
    for (uint32_t i = 0; i < outline.cube().dimensions().size(); ++i)
      if (auto axis = axisOf(i)) axes_.push_back(std::move(*axis));
  }

  // The order matters: keepBest shrinks the axes, and only then are the combinations counted and
  // the values read. Without any axis, at most one row results.
  void addTo(sql::MemoryDatabase& table) {
    for (Axis& axis : axes_)
      if (axis.top || axis.bottom) keepBest(axis);
    size_t count = 1;
    for (const Axis& axis : axes_) {
      // Dividing keeps the product from overflowing. Axes of 5,000 and 4,000 members just fit; a
      // third of 2 fails, as 20,000,000 is more than 10,000,000. An empty axis makes the count 0,
      // and no rows follow.
      if (!axis.members.empty() && count > kMostRows / axis.members.size())
        throw Failure(DriverCode::Failed, cubeText::tooLarge);
      count *= axis.members.size();
    }
    values_ = read();
    std::vector<Cell> row(columns_.size());
    std::vector<const ShownMember*> shown(axes_.size());
    addRows(table, 0, shown, row);
  }

 private:
  // ---- What is selected

  std::optional<Axis> axisOf(uint32_t dimension) const {
    // Selections in the dimension's own column go first, and generation columns then only show
    // ancestors. Without such selections, the generation columns decide. If neither is read, there
    // is no axis.
    Axis axis{.dimension = dimension};
    const FieldDescription* whole = nullptr;
    // In rising order, as columnsOf lists them, so the last is the deepest.
    std::vector<std::pair<const FieldDescription*, uint16_t>> generations;
    for (size_t i = 0; i < columns_.size(); ++i) {
      if (columns_[i].dimension != dimension || !fields_[i]) continue;
      if (columns_[i].generation == 0)
        whole = fields_[i];
      else
        generations.emplace_back(fields_[i], columns_[i].generation);
    }
    if (const bool selects = whole && std::ranges::any_of(whole->subFields, &MemberDescription::selected);
        selects || (whole && generations.empty())) {
      select(axis, *whole, /*generation=*/0, /*deepest=*/0);
      // Nothing is selected and no generation is read, so the dimension's first member stands for
      // it.
      if (!selects) axis.members = {outline_.shown(outline_.members(dimension)[0])};
      axis.top = whole->leadingWords[TopCount];
      axis.bottom = whole->leadingWords[BottomCount];
    } else if (!generations.empty()) {
      for (const auto& [field, generation] : generations)
        select(axis, *field, generation, generations.back().second);
      // Every column adds its own selection, so a parent and its child can both be there by now.
      dropThoseAbove(axis);
      // Without a selection, all members of the deepest generation that is read are shown.
      if (axis.members.empty())
        for (const MemberPlace place : outline_.members(dimension))
          if (outline_.generation(place) == generations.back().second)
            axis.members.push_back(outline_.shown(place));
    } else {
      return {};
    }
    // Below the top member of the measures lie values of different kinds. The first stands for it.
    for (ShownMember& member : axis.members)
      if (member.members.empty()) member.members = {0};
    return axis;
  }

  // Adds what the field's member records say, in outline order, and each member once. The `length` of a
  // record that is selected is no length, but an olapCode. What is selected below the deepest generation that
  // is read shows there as its ancestor.
  void select(Axis& axis, const FieldDescription& field, uint16_t generation, uint16_t deepest) const {
    // The set brings the members into outline order and drops repeated ones, whatever the order of
    // the records.
    std::set<MemberIndex> members;
    bool hasTop = false;
    std::vector<ShownMember> series;
    for (const MemberDescription& record : field.subFields) {
      if (!record.selected) continue;
      // Above a whole generation or a series there is no single member, and the name is that of none.
      if (record.length == olapCode::AncestorAtGeneration &&
          (generation < deepest || !outline_.find(record.name)))
        continue;
      if (record.length == olapCode::TimeSeries) {
        series.push_back(outline_.seriesToDate(axis.dimension, record.name));
        continue;
      }
      for (const MemberPlace place :
           outline_.selected(axis.dimension, record.name, record.length, generation))
        place.member == kNoMember ? void(hasTop = true) : void(members.insert(place.member));
    }
    // The top of the dimension comes before its members, and the series come last.
    if (hasTop) axis.members.push_back(outline_.shown({axis.dimension}));
    for (const MemberIndex member : members) {
      const auto isThere = [&](const ShownMember& known) {
        return known.last == member;
      };
      // The field of another generation may have added this member already.
      if (std::ranges::none_of(axis.members, isThere))
        axis.members.push_back(outline_.shown({axis.dimension, member}));
    }
    std::ranges::move(series, std::back_inserter(axis.members));
  }

  // With 2023 selected in one column and its Q1 in a deeper one, 2023 goes: the row of Q1 names it
  // in its own column already, and a row of 2023 would repeat the value of its parts.
  void dropThoseAbove(Axis& axis) const {
    std::set<MemberIndex> above;
    for (const ShownMember& member : axis.members)
      if (member.last != kNoMember)
        for (auto place = outline_.parent({axis.dimension, member.last}); place;
             place = outline_.parent(*place))
          above.insert(place->member);
    std::erase_if(axis.members, [&](const ShownMember& member) { return above.contains(member.last); });
    // The members were added column by column, so outline order has to be restored.
    std::ranges::stable_sort(axis.members, {}, &ShownMember::last);
  }

  // ---- Their values

  cube::CellValues read() const {
    cube::CellRequest request;
    for (const Axis& axis : axes_) request.shown.push_back({axis.dimension, axis.all()});
    return outline_.cube().read(request);
  }

  static std::optional<double> valueOf(const cube::CellValues& values,
                                       const std::vector<const ShownMember*>& shown) {
    // One member per axis, in the order of the request. For a series of Jan and Feb beside the
    // product Cola, `members` is {Jan, Cola}, `together` is 0, and findTogether also gets {Jan,
    // Feb}.
    std::vector<MemberIndex> members;
    std::optional<size_t> together;
    for (size_t i = 0; i < shown.size(); ++i) {
      members.push_back(shown[i]->members[0]);
      if (shown[i]->members.size() < 2) continue;
      // A cell can take together the members of one dimension only.
      if (together) throw Failure(DriverCode::NotSupported, cubeText::badWord, {shown[i]->name});
      together = i;
    }
    return together ? values.findTogether(members, *together, shown[*together]->members)
                    : values.find(members);
  }

  // Leaves the members with the highest and the lowest values among the facts of the report, in their order.
  void keepBest(Axis& axis) const {
    // The other axes are sliced and not shown, so each member is ranked by one value over all that
    // is selected there.
    cube::CellRequest request{.shown = {{axis.dimension, axis.all()}}};
    for (const Axis& other : axes_)
      if (other.dimension != axis.dimension) request.sliced.push_back({other.dimension, other.all()});
    const cube::CellValues values = outline_.cube().read(request);
    std::vector<std::pair<double, size_t>> ranked;
    // The negated value puts the highest first in a rising sort, and equal values keep outline
    // order. Members without a value aren't ranked and so are dropped.
    for (size_t i = 0; i < axis.members.size(); ++i)
      if (const auto value = valueOf(values, {&axis.members[i]})) ranked.emplace_back(-*value, i);
    std::ranges::sort(ranked);
    std::vector<bool> isKept(axis.members.size());
    // With 5 ranked, top 2 and bottom 1, places 0, 1 and 4 stay. If the ends overlap, all stay,
    // each once.
    for (size_t i = 0; i < ranked.size(); ++i)
      isKept[ranked[i].second] = i < axis.top || i + axis.bottom >= ranked.size();
    size_t i = 0;
    // Relies on the members being asked for in order, once each, as i counts along.
    std::erase_if(axis.members, [&](const ShownMember&) { return !isKept[i++]; });
  }

  // ---- Rows

  void addRows(sql::MemoryDatabase& table, size_t axis, std::vector<const ShownMember*>& shown,
               std::vector<Cell>& row) const {
    // Each level of the recursion sets one axis; here all are set and the row is complete but for
    // its value.
    if (axis == axes_.size()) {
      const auto value = valueOf(values_, shown);
      // A missing value is not equal to 0, so each option drops only its own kind of row.
      if ((!value && options_.suppressMissing) || (value == 0 && options_.suppressZero)) return;
      // columnsOf puts the value last. A missing one becomes an empty cell.
      row.back() = value ? Cell::fromReal(*value) : Cell();
      table.addRow(row);
      return;
    }
    for (const ShownMember& member : axes_[axis].members) {
      // Hidden members are left out only here, so they still take part in the ranking of keepBest.
      if (member.last != kNoMember && !outline_.cube().isShown({axes_[axis].dimension, member.last}))
        continue;
      // Fills all columns of the dimension from this one member. The row is shared by the whole
      // recursion, and each member overwrites the cells of the one before.
      for (size_t i = 0; i < columns_.size(); ++i)
        if (fields_[i] && columns_[i].dimension == axes_[axis].dimension) row[i] = cellOf(i, member);
      shown[axis] = &member;
      addRows(table, axis + 1, shown, row);
    }
  }

  // A column with an alias table shows aliases.
  Cell cellOf(size_t i, const ShownMember& member) const {
    // The dimension is there in any case: addRows asks only for columns of an axis, never for the
    // value column.
    const auto& [name, dimension, generation] = columns_[i];
    const bool usesAliases = !fields_[i]->firstExtraText.empty();
    if (generation == 0) return Cell::text(usesAliases ? member.alias : member.name);
    const auto place = outline_.ancestor({*dimension, member.last}, generation);
    // A column deeper than the member stays empty: for a year of generation 2, the Gen 3 column
    // has nothing to show.
    if (!place || generation > member.generation) return {};
    return Cell::text(usesAliases ? outline_.alias(*place) : outline_.name(*place));
  }

  const Outline& outline_;
  const SQLOpenOptions& options_;
  const std::vector<CubeColumn> columns_;
  std::vector<const FieldDescription*> fields_;  // For each column, its field if it is read.
  std::vector<Axis> axes_;
  cube::CellValues values_;
};

}  // namespace

// Time with two generations gives "Time", "Time, Gen 1" and "Time, Gen 2". Generation 0 marks the
// dimension's own column, and the value column is the one without a dimension.
std::vector<CubeColumn> columnsOf(const Outline& outline) {
  std::vector<CubeColumn> columns;
  const std::vector<cube::Dimension>& dimensions = outline.cube().dimensions();
  for (uint32_t i = 0; i < dimensions.size(); ++i) {
    columns.push_back({dimensions[i].name, i});
    for (uint16_t generation = 1; generation <= outline.generationCount(i); ++generation)
      columns.push_back({dimensions[i].name + ", Gen " + std::to_string(generation), i, generation});
  }
  // Underscores are added until no dimension has the same name, since columns are found by name.
  std::string name = resourceText(textId::measuresField);
  while (outline.findDimension(name)) name += '_';
  columns.push_back({std::move(name)});
  return columns;
}

void addCubeTable(const Outline& outline, const std::string& name, sql::MemoryDatabase& tables) {
  sql::MemoryDatabase::Columns columns;
  for (const CubeColumn& column : columnsOf(outline))
    columns.emplace_back(column.name, column.dimension ? "TEXT" : "REAL");
  tables.addTable(name, columns);
}

void describeCubeTable(const Outline& outline, TableDescription& description) {
  for (const CubeColumn& column : columnsOf(outline)) {
    const auto found = std::ranges::find(description.fields, column.name, &FieldDescription::name);
    // Columns without a field are skipped, and the value column keeps its description.
    if (found == description.fields.end() || !column.dimension) continue;
    found->length = found->keyLength = kMemberTextLength;
    if (column.generation != 0) {
      // Generation columns get their number and none of the marks below.
      found->trailingWords[0] = column.generation;
      continue;
    }
    found->leadingWords[IsDimension] = 1;
    const bool isMeasures = *column.dimension == outline.cube().measures();
    const bool isTime = outline.cube().dimensions()[*column.dimension].isTime;
    // A dimension that is both is marked as the measures.
    found->secondExtraText = isMeasures ? resourceText(cubeText::measures) : isTime ? "Time" : "";
  }
}

// Rows are laid out by columnsOf, so the table must come from addCubeTable with the same outline.
// A failure while writing can leave earlier rows in it.
void addCubeRows(const Outline& outline, const TableDescription& description, const SQLOpenOptions& options,
                 sql::MemoryDatabase& table) {
  CubeRows(outline, description, options).addTo(table);
}

}  // namespace vr::olap_server
