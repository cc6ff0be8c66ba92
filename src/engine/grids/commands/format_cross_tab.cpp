/*
 * Brings a grid to a wanted style in one undoable group of commands. Do runs the children that
 * exist already, finds the grid again by its location, and walks its cells and then the headings
 * of both axes. For every object there, `format` compares the present look with the wanted one and
 * adds commands only for what differs. If that added anything, a layout command follows, and the
 * new children are run. For a cross-tab, the constructor supplies the first child from a
 * description, and Check reports a description that could not be converted.
 */
#include "engine/grids/commands/format_cross_tab.h"

#include "engine/grids/commands/grid_layout.h"
#include "engine/grids/object/cross_tab_object.h"
#include "framework/draw/font_manager.h"
#include "report/commands/formats/font_commands.h"
#include "report/commands/formats/look_commands.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

bool looksSo(const RDFontColour& now, const ObjectInGridFmtOptions& wanted) {
  const FontKey font = now.GetFont() ? now.GetFont()->GetKey() : FontKey{};
  // The wanted font is laid over the present one. If that changes nothing, the font already fits,
  // so there is no need to compare it part by part.
  return now.GetColour() == wanted.fontColour && font.changedBy(wanted.font) == font;
}

// The style leaves the width of the lines alone, the pattern of the background and where the border lies.
BorderValues borderFor(const BorderValues& now, const ObjectInGridFmtOptions& wanted) {
  // Starts from the style and takes back the four values it must not touch. A border that differs
  // from the style in these alone therefore compares equal in `format` and gets no command.
  BorderValues border = wanted.border;
  border.lineWidth = now.lineWidth;
  border.fillStyle = now.fillStyle;
  border.keepsGap = now.keepsGap;
  border.placement = now.placement;
  return border;
}

}  // namespace

// ---- Any grid

FormatCrossTabGroupCommand::FormatCrossTabGroupCommand(RDReportDocument& report, int32_t nameId,
                                                       const RDGridObject& grid, const GridFormats& formats)
    : QMUndoGroupCommand(report, nameId), location_(FindObjectSection(grid)), formats_(formats) {}

ErrorCode FormatCrossTabGroupCommand::Do() {
  if (auto e = children_.runAdded(CommandSteps::Checks::BeforeEach)) return e;
  // Looked up only now, by location, because the children just run may have replaced the object
  // that the constructor saw.
  const auto* grid = dynamic_cast<RDGridObject*>(GetObjectById(location_));
  if (!grid) return children_.abandon(QMSetError(error::notSupported));
  const auto addFormats = [&]() -> ErrorCode {
    formatCells(*grid);
    for (Axis axis : kAxes) formatHeadings(*grid, axis);
    return 0;
  };
  // Set by `format` during this run only; a value left from an earlier run would add a needless
  // layout.
  differs_ = false;
  // Reading back edits in `format` can throw; here that becomes an error code, and the children
  // are abandoned as after a failed lookup.
  if (auto e = guarded(addFormats)) return children_.abandon(e);
  // Added behind the formatting commands, so the layout is made with the new fonts and borders in
  // place.
  if (differs_) Add(std::make_unique<GridLayoutCommand>(GetDocument(), *grid));
  return children_.runAdded(CommandSteps::Checks::BeforeEach);
}

void FormatCrossTabGroupCommand::format(RDReportObject& object, const ObjectInGridFmtOptions& wanted) {
  RDReportDocument& report = GetDocument();
  auto add = [&](std::unique_ptr<QMCommand> child) {
    Add(std::move(child));
    differs_ = true;
  };
  const BorderValues border = **object.GetAdornment();
  if (const BorderValues changed = borderFor(border, wanted); changed != border)
    add(std::make_unique<ChangeAdornmentCommand>(report, object, changed));

  // One deviating element or paragraph is enough for a command on the whole object: if one of
  // three paragraphs is centred where left is wanted, a single alignment command is added.
  bool sameFont = true;
  if (auto* text = dynamic_cast<RDTextObject*>(&object)) {
    QMThrowError(text->ReadBackEdits());  // It may be typed in right now.
    bool sameAlignment = true;
    for (auto& paragraph : text->GetParagraphs()) {
      sameAlignment &= paragraph->GetFormat().alignment == wanted.alignment;
      for (auto& element : paragraph->GetElements()) sameFont &= looksSo(element->GetFontColour(), wanted);
    }
    if (!sameAlignment)
      add(std::make_unique<ChangeTextFormatCommand>(report, object, VRAlignment(wanted.alignment)));
  } else {
    // Objects other than text hold one alignment and one font for the whole, so a changed copy of
    // the format is compared and passed on.
    RDReportObjectFormat changed = *object.GetObjectFormat();
    if (changed->horAlignment != wanted.alignment) {
      changed.edit().horAlignment = wanted.alignment;
      add(std::make_unique<ChangeObjectFormatCommand>(report, object, changed));
    }
    sameFont = looksSo(*object.GetFontColour(), wanted);
  }
  // Font and colour travel together, so a wrong colour alone also brings this command.
  if (!sameFont) add(std::make_unique<ChangeFontCommand>(report, object, wanted.font, wanted.fontColour));
}

void FormatCrossTabGroupCommand::formatCells(const RDGridObject& grid) {
  const RDGridObjectDefinition& definition = grid.GetDefinition();
  for (size_t column = 0; column < definition.GetCount(Axis::Columns); ++column)
    for (size_t row = 0; row < definition.GetCount(Axis::Rows); ++row) {
      const RDGridCell* cell =
          definition.FindCell(*definition.GetAt(Axis::Rows, row), *definition.GetAt(Axis::Columns, column));
      // A row and a column may meet without a cell; the rows below can still have one, so the loop
      // goes on.
      if (!cell) continue;
      const ObjectInGridFmtOptions* wanted = formats_.GetCell(row, column);
      if (!wanted) break;  // The formats may end early, and the rows below have none either.
      for (size_t i = 0; i < cell->GetObjectCount(); ++i) format(*cell->GetObjectAt(i), *wanted);
    }
}

void FormatCrossTabGroupCommand::formatHeadings(const RDGridObject& grid, Axis axis) {
  for (size_t i = 0; i < grid.GetDefinition().GetCount(axis); ++i) {
    // Formats and groups are matched by their index on the axis, so entry 0 belongs to the first
    // group.
    const GridStyleEntry* wanted = formats_.GetHeading(axis, i);
    if (!wanted) return;
    const RDGridGroup& group = *grid.GetDefinition().GetAt(axis, i);
    // The layout gives the total of a row no width where there is none to show.
    if (wanted->hasTotal && group.GetTotal() && group.GetTotal()->GetWidth() > 0)
      format(*group.GetTotal(), wanted->total);
    if (wanted->hasLabel && group.GetLabel()) format(*group.GetLabel(), wanted->label);
  }
}

// ---- Cross-tabs

FormatCrossTabCommand::FormatCrossTabCommand(RDReportDocument& report, const RDCrossTabObject& crossTab,
                                             const VCrossTabDescription& description)
    : FormatCrossTabGroupCommand(report, textId::formatCrossTab, crossTab, description.formats) {
  // The description is converted at once. A constructor can't return the failure, so it is kept
  // for Check, and the layout child is left out.
  CrossTabDescription stored;
  failure_ = description.ApplyTo(stored);
  if (!failure_) Add(std::make_unique<CrossTabLayoutCommand>(report, crossTab, std::move(stored)));
}

ErrorCode FormatCrossTabCommand::Check() {
  // The kept failure comes first: without its layout child the group would otherwise go on to
  // format the grid in its old shape.
  return failure_ ? failure_ : FormatCrossTabGroupCommand::Check();
}

}  // namespace vr
