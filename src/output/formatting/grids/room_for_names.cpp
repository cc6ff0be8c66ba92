/*
 * Finds how much wider columns and row labels must be for the names of groups, and at which levels
 * names drop what the heading above repeats. RoomFinder starts from the room for values, lists the
 * shown lines of an axis with the groups they belong to, and fits labels and titles from the cells
 * outwards, each step measuring against what earlier ones have widened. NameOnPage later needs the
 * result to give the same text that was measured here, and LackForName uses that text to measure a
 * column's name again for a given width.
 */
#include "output/formatting/grids/room_for_names.h"

#include "engine/grids/object/grid_object.h"
#include "output/formatting/grids/heading_room.h"
#include "output/formatting/grids/room_for_values.h"
#include "output/formatting/grids/shown_lines.h"
#include "output/formatting/grids/shown_names.h"
#include "report/fields/field_data_value.h"
#include "report/fields/field_definition.h"
#include "report/formats/value_formatting.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

constexpr PerAxis<GridLineKind> kBetweenLines{GridLineKind::CellsHorizontal, GridLineKind::CellsVertical};

FieldType typeOf(const RDFieldDefinition* field) {
  return field ? field->GetValueType() : FieldType::String;
}

ErrorCode textOf(const DSDataValue& value, FieldType type, const RDFieldObject& label, std::string& text) {
  const void* bytes = nullptr;
  // A null value counts as success and leaves the text as it was, so callers pass an empty string.
  // Strings are taken as they are; other types go through the label's own format, since their
  // width depends on it.
  if (auto e = value.GetValuePtr(bytes); e || !bytes) return e;
  if (IsStringOrMemoType(type)) {
    text = valueText(bytes);
    return 0;
  }
  FLValueFormat formatted;
  FLValueBox anywhere;
  if (auto e = FLValue::FormatValue(formatted, type, value, *label.GetFieldFormat()->values(), anywhere))
    return e;
  text = formatted.GetKeyText();
  return 0;
}

// What the heading above a cube's member says already; empty for the first generation of a dimension, and for
// the groups of a cross-tab, which may be dates or called otherwise than their values.
ErrorCode nameAbove(const DSGridNode& node, std::string& name) {
  const DSGridNode* parent = node.GetParent();
  const RDGridObject& grid = node.GetGrid().GetGridObject();
  const RDGridObjectDefinition& definition = grid.GetDefinition();
  const Axis axis = node.GetAxis();
  // These cases succeed with the name still empty, which beginsWith takes as nothing to remove.
  if (!grid.IsOlapGridObject() || !parent || !parent->values[0] ||
      definition.GetDimensionOf(axis, parent->GetLevel()) != definition.GetDimensionOf(axis, node.GetLevel()))
    return 0;
  return textOf(*parent->values[0], typeOf(parent->values[0]->GetField()), *parent->GetGroup().GetLabel(),
                name);
}

bool beginsWith(std::string_view name, std::string_view above) {
  // The space must follow directly, so that "2023 Q1" is not found in "2023 Q12 May", and
  // something must remain after it: "2023 Q1 " with nothing behind the space is kept whole.
  return !above.empty() && name.size() > above.size() + 1 && name.starts_with(above) &&
         name[above.size()] == ' ';
}

Size insetsOf(const RDGridGroup& group, const RDReportObject& object) {
  // Margins and spacing apply on both sides, hence twice; the object's own insets are given for
  // each side. Margins of 20 and a spacing of 80 take 200 from the width.
  const Size margins = group.GetCellMargins(), spacing = group.GetObjectSpacing();
  const Rect& own = object.contentInsets;
  return {2 * (margins.cx + spacing.cx) + own.left + own.right,
          2 * (margins.cy + spacing.cy) + own.top + own.bottom};
}

class RoomFinder {
 public:
  RoomFinder(DSValueGrid& values, bool isTorn)
      : values_(values), grid_(values.GetGridObject()), definition_(grid_.GetDefinition()), isTorn_(isTorn) {}

  // The order matters. Columns first get the room for their values, because names above them are
  // measured against the widened columns. Within an axis the innermost level comes first: what its
  // labels gain also lengthens the titles of totals further out, which then lack less or nothing.
  RoomForNames Find() {
    const std::vector<int32_t> forValues = FindRoomForValues(values_);
    // FindRoomForValues counts columns in source order, but widerColumns is kept in display order,
    // like the places in lines_.
    for (uint32_t i = 0; i < forValues.size(); ++i)
      room_.widerColumns.push_back(
          forValues[values_.GetNode(Axis::Columns, i, GridOrder::Display).GetIndex()]);
    room_.widerRowLabels.resize(definition_.GetCount(Axis::Rows));
    for (Axis axis : kAxes) {
      room_.shortened[axis].resize(definition_.GetCount(axis));
      listLines(axis);
      for (size_t level = definition_.GetCount(axis); level-- > 0;) {
        const RDGridGroup& group = *definition_.GetAt(axis, level);
        if (ShowsLabels(definition_, axis, level)) fitLabels(group, level);
        if (group.GetTotal() && group.HasTotalAt(level)) fitTitles(group, level);
      }
    }
    // This empties room_, so a finder serves for one call.
    return std::move(room_);
  }

 private:
  // A group with its rows or columns.
  struct Group {
    const DSGridNode* node;
    size_t first, last;  // among lines_
  };

  void listLines(Axis axis) {
    lines_.clear();
    groups_.assign(definition_.GetCount(axis), {});
    for (uint32_t i = 0; i < values_.GetCount(axis); ++i) {
      DSGridNode& line = values_.GetNode(axis, i, GridOrder::Display);
      if (IsLineHidden(line)) continue;
      for (const DSGridNode* node = &line; node; node = node->GetParent()) {
        std::vector<Group>& all = groups_[node->GetLevel()];
        if (all.empty() || all.back().node != node) all.push_back({node, lines_.size(), 0});
        all.back().last = lines_.size();
      }
      lines_.push_back(i);
    }
  }

  int32_t lengthOf(Axis axis, size_t line) const {
    const DSGridNode& node = values_.GetNode(axis, lines_[line], GridOrder::Display);
    return along(axis, node.GetGroup().GetRect()).length() +
           (axis == Axis::Columns ? room_.widerColumns[lines_[line]] : 0);
  }
  int32_t lengthOf(Axis axis, const Group& group) const {
    // Grid lines lie only between the members: three rows of 240 with lines of 10 make 740. The
    // sum is kept in 64 bits, as a group may have very many rows.
    int64_t length = int64_t(grid_.GetGridLineWidth(kBetweenLines[axis])) * int64_t(group.last - group.first);
    for (size_t i = group.first; i <= group.last; ++i) length += lengthOf(axis, i);
    return within32Bits(length);
  }

  // The box that a heading has for its text. `across` is its length away from the cells.
  Size boxFor(const RDReportObject& object, const RDGridGroup& group, const Group& lines,
              int32_t across) const {
    const Size insets = insetsOf(group, object),
               box = sizeOf(group.GetAxis(), lengthOf(group.GetAxis(), lines), across);
    // Insets larger than the box leave no room, rather than a negative one.
    return {std::max(box.cx - insets.cx, 0), std::max(box.cy - insets.cy, 0)};
  }

  // Called anew for each level, since widerRowLabels may have grown in the meantime. Column
  // headings don't become higher, so they get no extra.
  HeadingRoom measure(Axis axis) const {
    if (axis == Axis::Columns) return MeasureHeadings(grid_, axis, {});
    return isIndented(axis) ? MeasureIndentedHeadings(grid_, room_.widerRowLabels)
                            : MeasureHeadings(grid_, axis, room_.widerRowLabels);
  }
  bool isIndented(Axis axis) const { return axis == Axis::Rows && grid_.GetStyle().options.indentRowLabels; }

  // The name that stands beside some rows, or above some columns.
  struct Name {
    Group lines;
    std::string text;
  };

  // What the names of a level stand in.
  struct Heading {
    const RDReportObject& object;
    const RDGridGroup& group;
    FieldType type = FieldType::String;  // asked once for all names: a group's field must look for the group
  };

  int32_t lackFor(const Name& name, const Heading& heading, int32_t across) const {
    Size box = boxFor(heading.object, heading.group, name.lines, across);
    if (!IsStringOrMemoType(heading.type)) box.cy = 0;  // Dates and numbers have only one line.
    return WidthForText(name.text, *heading.object.GetFontColour(), box, kWidestName) - box.cx;
  }

  // Row labels share their width, columns have one each.
  void widenFor(const std::vector<Name>& names, const Heading& heading, int32_t across, size_t rowLabels) {
    // Since row labels share a width, `across` grows along with the result and later names are
    // measured against it. If two names lack 100 and 250 at first, the second finds only 150
    // missing, and the labels get 250 in all, not 350. Columns need no such step, because lengthOf
    // reads widerColumns again for each name.
    for (const Name& name : names) {
      int32_t lack = lackFor(name, heading, across);
      if (heading.group.IsRow()) {
        across += lack;
        room_.widerRowLabels[rowLabels] += lack;
      }
      for (size_t i = name.lines.first; heading.group.IsColumn() && lack && i <= name.lines.last; ++i) {
        // Dividing by the columns still left passes the remainder on, so that nothing is lost: a
        // lack of 100 over three columns gives 33, 33 and 34.
        const int32_t share = lack / int32_t(name.lines.last - i + 1);
        room_.widerColumns[lines_[i]] += share;
        lack -= share;
      }
    }
  }
  // The first or the last row, whichever is lower.
  Group lowerEndOf(const Group& rows) const {
    // A group of one row gives that row, and of two equally high ends the last is taken.
    const size_t end =
        lengthOf(Axis::Rows, rows.first) < lengthOf(Axis::Rows, rows.last) ? rows.first : rows.last;
    return {rows.node, end, end};
  }
  // The line of the group's total, among those of its members.
  Group ownLineOf(const Group& lines) const {
    // A title has only the height or width of this one line, not that of the whole group.
    const size_t own = grid_.GetStyle().options.totalsFirst[lines.node->GetAxis()] ? lines.first : lines.last;
    return {lines.node, own, own};
  }
  // An indented label stands beside the group's own rows: those of its members have labels in the same
  // column. A year has as many rows of its own as the dimensions within have members.
  Group ownLinesOf(const Group& lines) const {
    const size_t dimension = definition_.GetDimensionOf(Axis::Rows, lines.node->GetLevel());
    // Climbs out of inner dimensions to the first node of the group's own dimension. If that is
    // the group, the line is its own; if it is a member, such as a quarter within the year, the
    // line carries that member's label. The climb ends at the group at the latest, as each line in
    // `lines` lies below it or is its own.
    const auto isOwn = [&](size_t line) {
      const DSGridNode* node = &values_.GetNode(Axis::Rows, lines_[line], GridOrder::Display);
      while (node != lines.node && definition_.GetDimensionOf(Axis::Rows, node->GetLevel()) != dimension)
        node = node->GetParent();
      return node == lines.node;
    };
    Group own = lines;
    while (own.first < own.last && !isOwn(own.first)) ++own.first;
    while (own.first < own.last && !isOwn(own.last)) --own.last;
    return own;
  }
  // In widerRowLabels. Columns don't use it.
  size_t placeOfLabels(size_t level) const {
    return isIndented(Axis::Rows) ? definition_.GetDimensionOf(Axis::Rows, level) : level;
  }

  void fitLabels(const RDGridGroup& group, size_t level) {
    const RDFieldObject& label = *group.GetLabel();
    // Turned text doesn't run along the width, so widening would not help it.
    if (isTurned((*label.GetObjectFormat())->rotation)) return;
    const Heading heading{label, group, typeOf(label.GetFieldDefinition())};
    const int32_t across = measure(group.GetAxis()).label[level];
    const auto nameOf = [&](const Group& lines) -> std::optional<Name> {
      Name name{isIndented(group.GetAxis()) ? ownLinesOf(lines)
                : isTorn_ && group.IsRow()  ? lowerEndOf(lines)
                                            : lines,
                {}};
      Ref<DSDataValue> value;
      // A label that fails or is null asks for no room, and the other names are still fitted.
      if (group.MakeLabelValue(*lines.node, value) || !value) return {};
      const RDFieldDefinition* field = value->GetField();
      // The label's type was already asked for in `heading`; only a value from another field needs
      // a new look.
      const FieldType type = field == label.GetFieldDefinition() ? heading.type : typeOf(field);
      if (textOf(*value, type, label, name.text)) return {};
      return name;
    };
    // In most grids every name fits: of tens of thousands none is kept then.
    if (std::ranges::none_of(groups_[level], [&](const Group& lines) {
          const std::optional<Name> name = nameOf(lines);
          return name && lackFor(*name, heading, across);
        }))
      return;
    std::vector<Name> names;
    for (const Group& lines : groups_[level])
      if (std::optional<Name> name = nameOf(lines)) names.push_back(std::move(*name));
    // Names are shortened only once at least one at this level has been found too long, but then
    // all that repeat their heading are, so that the level reads alike. Indented labels keep their
    // full names.
    for (Name& name : names) {
      std::string above;
      if (isIndented(group.GetAxis()) || nameAbove(*name.lines.node, above) || !beginsWith(name.text, above))
        continue;
      // The space goes too. The flag holds for the whole level, and NameOnPage repeats the same
      // test for each name, so names without the prefix stay whole there as well.
      name.text.erase(0, above.size() + 1);
      room_.shortened[group.GetAxis()][level] = true;
    }
    widenFor(names, heading, across, placeOfLabels(level));
  }

  // The title of a total takes the room of the labels within its group.
  void fitTitles(const RDGridGroup& group, size_t level) {
    if (isTurned((*group.GetTotal()->GetObjectFormat())->rotation)) return;
    const int32_t across = measure(group.GetAxis()).total[level];
    std::vector<Name> names;
    for (const Group& lines : groups_[level])
      names.push_back({ownLineOf(lines), group.GetTotal()->GetText()});
    const bool ownColumn = isIndented(group.GetAxis());
    // The type stays String, so a title may use the full height of its line for several lines of
    // text. What it lacks goes to the dimension's column if row labels are indented, otherwise to
    // the innermost row labels.
    widenFor(names, {*group.GetTotal(), group}, across,
             ownColumn ? placeOfLabels(level) : definition_.GetCount(group.GetAxis()) - 1);
  }

  DSValueGrid& values_;
  const RDGridObject& grid_;
  const RDGridObjectDefinition& definition_;
  const bool isTorn_;
  RoomForNames room_;
  std::vector<uint32_t> lines_;             // the shown rows or columns, by their places in display order
  std::vector<std::vector<Group>> groups_;  // by level
};

}  // namespace

RoomForNames FindRoomForNames(DSValueGrid& values, bool isTorn) {
  return RoomFinder(values, isTorn).Find();
}

// Nothing is lacking where no name is shown, where it is turned or null, or where it can't be
// read. The given width replaces that of the group's columns, while the height still comes from
// the design.
int32_t LackForName(const DSGridNode& column, const RoomForNames& room, int32_t width) {
  const RDGridObject& grid = column.GetGrid().GetGridObject();
  if (!ShowsLabels(grid.GetDefinition(), Axis::Columns, column.GetLevel())) return 0;
  const RDFieldObject& label = *column.GetGroup().GetLabel();
  Ref<DSDataValue> name;
  if (isTurned((*label.GetObjectFormat())->rotation) || NameOnPage(column, room, name) || !name) return 0;
  const FieldType type = typeOf(name->GetField());
  std::string text;
  if (textOf(*name, type, label, text)) return 0;
  const Size insets = insetsOf(column.GetGroup(), label);
  const int32_t height = MeasureHeadings(grid, Axis::Columns, {}).label[column.GetLevel()];
  const Size box{std::max(width - insets.cx, 0),
                 IsStringOrMemoType(type) ? std::max(height - insets.cy, 0) : 0};
  return WidthForText(text, *label.GetFontColour(), box, kWidestName) - box.cx;
}

ErrorCode NameOnPage(const DSGridNode& node, const RoomForNames& room, Ref<DSDataValue>& name) {
  // A null name is passed on as success, before anything asks for its field or text.
  if (auto e = node.GetGroup().MakeLabelValue(node, name); e || !name) return e;
  if (!room.shortened[node.GetAxis()][node.GetLevel()]) return 0;
  std::string text, above;
  if (auto e = textOf(*name, typeOf(name->GetField()), *node.GetGroup().GetLabel(), text)) return e;
  if (auto e = nameAbove(node, above)) return e;
  // The shorter text keeps the field of the full value, so that its type is still found through
  // it.
  if (beginsWith(text, above))
    name = makeRef<DSCachedDataValue>(name->GetField(), ValueBytes::OfText(text.substr(above.size() + 1)));
  return 0;
}

}  // namespace vr
