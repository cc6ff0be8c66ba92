/*
 * Builds cross-tabs from lists of names and turns formatted pieces into text that tests can
 * compare. The constructor sets up the design and calls fill(), which makes values whose digits
 * tell their row and column. formatOn() then formats one page at a time and hands the state on to
 * the next call. Since fill() replaces all values, changes to cells and nodes have to come after
 * it, and changes to the groups before it.
 */
#include "made_cross_tab.h"

#include "support/cross_tab.h"

namespace vr {
namespace {

// A value in a cell is kept apart from the paragraphs, so it is asked for first. Without one, the
// object is read as lines of text like a heading.
std::string shownIn(const std::unique_ptr<PFFormattedObject>& object) {
  if (!object || !object->IsVisible()) return "-";
  if (object->IsFieldInCrossTab())
    if (const FLValueFormat* value = static_cast<PFFormattedFieldObject&>(*object).GetValueText())
      return value->Text;
  return static_cast<PFFormattedLinesObject&>(*object).GetParagraphs()->GetText();
}

}  // namespace

MadeCrossTab::MadeCrossTab() {
  // The columns have to be in the database before addCrossTab() names them as fields.
  for (auto [table, column] : {std::pair{"Customers", "City"}, {"Orders", "Year"}})
    report.database().add(table, column, FieldType::String, {}, 20);
  object = &addCrossTab(report.details(), {.rows = {"Customers.Country", "Customers.City"},
                                           .columns = {"Orders.Year"},
                                           .summaries = {{"Orders.Id", vrSTCount}}});
  fill({"France/Lyon", "France/Paris", "France", "Spain/Madrid", "Spain", ""}, {"2024", "2025", ""});
}

void MadeCrossTab::fill(const Names& rows, const Names& columns) {
  values = makeRef<MadeValues>(*object);
  for (Axis axis : kAxes)
    for (const std::string& name : axis == Axis::Rows ? rows : columns) {
      // The level is one more than the number of slashes: 2 for "France/Lyon", 1 for "France", 0
      // for the grand total.
      const auto level = uint16_t(name.empty() ? 0 : 1 + std::ranges::count(name, '/'));
      // Without a slash, rfind() gives npos, and npos + 1 is 0, so the whole name is kept.
      const std::string own = name.substr(name.rfind('/') + 1);
      // Level 0 has no condition to take a field from, so the grand total gets neither a field nor
      // a value.
      RDFieldDefinition* field =
          level ? definition().GetAt(axis, level)->GetCondition().GetConditionField() : nullptr;
      Ref<DSDataValue> value = level ? makeRef<DSCachedDataValue>(field, own.c_str()) : nullptr;
      values->AppendNode(axis, level, {value});
    }
  for (uint32_t row = 0; row < rows.size(); ++row)
    for (uint32_t column = 0; column < columns.size(); ++column) {
      auto made = std::make_unique<MadeValues::Cell>(&values->GetNode(Axis::Rows, row), column);
      // The second row and the third column give 10 * 2 + 3 = 23. The last digit names the column
      // as long as there are fewer than ten.
      made->value = int32_t(10 * (row + 1) + column + 1);
      values->GetNode(Axis::Rows, row).SetCell(std::move(made));
    }
  values->BuildTrees();
}

void MadeCrossTab::suppress(size_t groupFlag, size_t level) {
  auto& group = static_cast<RDCrossTabGroup&>(*definition().GetGroup(Axis::Rows, level));
  // The options are changed in a copy, which takes effect when it is set again.
  RDGroupOptions options = group.GetGroupOptions();
  options.groupFlags[groupFlag] = true;
  group.SetGroupOptions(options);
}

std::unique_ptr<PFFormattedGridObject> formatOn(Ref<FLVariableSnapshot>& state,
                                                std::unique_ptr<PFFormattedGridObject> piece,
                                                FormatRequest how) {
  if (const PFSplitState* before = findSplitState(state.get(), piece->GetReportObject()))
    piece->Resume(*before);
  // The new page writes to a state of its own, as it still reads the old one while it is
  // formatted.
  const Ref<FLVariableSnapshot> out = Sheet::newState();
  how.pageStateIn = state.get();
  how.pageStateOut = out.get();
  bool dropped = false;
  must(piece->Format(dropped, how));
  // A dropped piece takes back what it has written. The state is replaced all the same, so the
  // caller can try the next page with it.
  if (dropped) piece->Withdraw(state.get(), out.get());
  state = out;
  return dropped ? nullptr : std::move(piece);
}

MadeCrossTab::Piece MadeCrossTab::format(Ref<FLVariableSnapshot>& state, FormatRequest how, bool onlySize) {
  auto piece = std::make_unique<MadeFormatted>(*object, values);
  piece->noContent = onlySize;
  return formatOn(state, std::move(piece), how);
}

std::string textOf(const PFGridHeading& heading) {
  return shownIn(heading.object);
}

std::string textOf(const PFFormattedGridObject& piece) {
  std::string text;
  for (Axis axis : {Axis::Columns, Axis::Rows})
    for (size_t i = 0; i < piece.GetBands(axis).size(); ++i) {
      // Sorted by where the headings begin across the axis, so that "France" comes before "Lyon"
      // whatever their order in the piece. A heading counts only for the band in which it begins,
      // so "France" is not repeated for Paris.
      std::map<int32_t, std::string> headings;  // from the outermost
      for (auto& heading : piece.GetHeadings())
        if (heading->kind != PFGridHeading::Background && heading->GetAxis() == axis &&
            along(axis, heading->rect).begin == along(axis, piece.GetBands(axis)[i].rect).begin)
          headings[across(axis, heading->rect).begin] = shownIn(heading->object);
      if (axis == Axis::Rows) text += "| ";
      for (auto& [begin, heading] : headings) text += heading + " ";
      if (axis == Axis::Rows)
        for (auto& cell : piece.GetCells())
          if (cell->place.rows == i)
            for (auto& object : cell->objects) text += shownIn(object) + " ";
    }
  // Takes off the last space. For an empty text, size() - 1 wraps around to the greatest value,
  // and substr() gives the empty text again.
  return text.substr(0, text.size() - 1);
}

}  // namespace vr
