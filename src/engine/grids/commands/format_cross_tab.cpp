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
  return now.GetColour() == wanted.fontColour && font.changedBy(wanted.font) == font;
}

// The style leaves the width of the lines alone, the pattern of the background and where the border lies.
BorderValues borderFor(const BorderValues& now, const ObjectInGridFmtOptions& wanted) {
  BorderValues border = wanted.border;
  border.lineWidth = now.lineWidth;
  border.fillStyle = now.fillStyle;
  border.keepsGap = now.keepsGap;
  border.placement = now.placement;
  return border;
}

}  // namespace

// ---- Any grid

ErrorCode FormatCrossTabGroupCommand::Do() {
  if (auto e = children_.runAdded(CommandSteps::Checks::BeforeEach)) return e;
  differs_ = false;
  if (auto e = guarded([&] { return BuildStyleCommands(); })) return children_.abandon(e);
  if (const RDGridObject* grid = GetGridObject(); grid && differs_)
    Add(std::make_unique<GridLayoutCommand>(GetDocument(), *grid));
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
    RDReportObjectFormat changed = *object.GetObjectFormat();
    if (changed->horAlignment != wanted.alignment) {
      changed.edit().horAlignment = wanted.alignment;
      add(std::make_unique<ChangeObjectFormatCommand>(report, object, changed));
    }
    sameFont = looksSo(*object.GetFontColour(), wanted);
  }
  if (!sameFont) add(std::make_unique<ChangeFontCommand>(report, object, wanted.font, wanted.fontColour));
}

void FormatCrossTabGroupCommand::FormatCells(const RDGridObject& grid, const GridFormats& formats) {
  const RDGridObjectDefinition& definition = grid.GetDefinition();
  for (size_t column = 0; column < definition.GetCount(Axis::Columns); ++column)
    for (size_t row = 0; row < definition.GetCount(Axis::Rows); ++row) {
      const RDGridCell* cell =
          definition.FindCell(*definition.GetAt(Axis::Rows, row), *definition.GetAt(Axis::Columns, column));
      if (!cell) continue;
      const ObjectInGridFmtOptions* wanted = formats.GetCell(row, column);
      if (!wanted) break;
      for (size_t i = 0; i < cell->GetObjectCount(); ++i) format(*cell->GetObjectAt(i), *wanted);
    }
}

void FormatCrossTabGroupCommand::FormatHeadings(const RDGridObject& grid, Axis axis,
                                                const GridFormats& formats) {
  for (size_t i = 0; i < grid.GetDefinition().GetCount(axis); ++i) {
    const GridStyleEntry* wanted = formats.GetHeading(axis, i);
    if (!wanted) return;
    const RDGridGroup& group = *grid.GetDefinition().GetAt(axis, i);
    if (wanted->hasTotal && group.GetTotal() && group.GetTotal()->GetWidth() > 0)
      format(*group.GetTotal(), wanted->total);
    if (wanted->hasLabel && group.GetLabel()) format(*group.GetLabel(), wanted->label);
  }
}

// ---- Cross-tabs

FormatCrossTabCommand::FormatCrossTabCommand(RDReportDocument& report, const RDCrossTabObject& crossTab,
                                             const VCrossTabDescription& description)
    : FormatCrossTabGroupCommand(report, textId::formatCrossTab),
      location_(FindObjectSection(crossTab)),
      formats_(description.formats) {
  CrossTabDescription stored;
  failure_ = description.ApplyTo(stored);
  if (!failure_) Add(std::make_unique<CrossTabLayoutCommand>(report, crossTab, std::move(stored)));
}

ErrorCode FormatCrossTabCommand::Check() {
  return failure_ ? failure_ : FormatCrossTabGroupCommand::Check();
}

RDGridObject* FormatCrossTabCommand::GetGridObject() const {
  return dynamic_cast<RDGridObject*>(GetObjectById(location_));
}

ErrorCode FormatCrossTabCommand::BuildStyleCommands() {
  const RDGridObject* grid = GetGridObject();
  if (!grid) return QMSetError(error::notSupported);
  FormatCells(*grid, formats_);
  for (Axis axis : kAxes) FormatHeadings(*grid, axis, formats_);
  return 0;
}

}  // namespace vr
