/*
 * Builds one field object for a grid in steps: the look that suits the field's value type, then
 * the user's alignment and border over it, then the default format, and last the size the finished
 * object asks for. The object reaches the caller only when every step has succeeded, so after a
 * failure the result is null.
 */
#include "engine/grids/grid_field_object.h"

#include "engine/grids/object/object_format.h"
#include "framework/draw/font_manager.h"
#include "report/commands/formats/new_field_object.h"
#include "report/definition/report_definition.h"
#include "report/fields/summary_field.h"
#include "report/fields/whole_numbers.h"
#include "report/formats/default_formats.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"

namespace vr {
namespace {

ErrorCode takeFormats(RDFieldObjectInCrossTab& object, const RDFieldDefinition& field,
                      const ObjectInGridFmtOptions* style) {
  NewObjectLook look = lookOfNewObject(field.GetValueType());
  if (style) {
    look.format.edit().horAlignment = style->alignment;
    look.border.SetValues(style->border);
  }
  look.format.edit().canGrow = false;
  if (auto e = object.SetObjectFormat(look.format)) return e;
  if (auto e = object.SetAdornment(look.border)) return e;

  const RDFieldFormat* defaults =
      RDDefaultFieldFormats::GetInstance().GetFormatForValueType(formatTypeOf(field));
  if (!defaults || field.IsGroupNameField()) return 0;  // a group's name has taken its own
  // Works on a copy, because the defaults are shared and the percent sign is meant for this object
  // alone.
  RDFieldFormat format = *defaults;
  const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field);
  if (summary && summary->IsPercentage()) showPercentSign(format);
  return object.SetFieldFormat(format);
}

}  // namespace

ErrorCode makeFieldObjectInGrid(RDReportObject& grid, RDFieldDefinition& field, LogicalFont* otherwise,
                                const ObjectInGridFmtOptions* style,
                                std::unique_ptr<RDFieldObjectInCrossTab>& result) {
  result = nullptr;
  return guarded([&]() -> ErrorCode {
    FontManager* fonts = grid.GetReportDefinition() ? grid.GetReportDefinition()->GetFontManager() : nullptr;
    LogicalFont* styled = style && fonts ? fonts->GetFontFromCharFormat(style->font) : nullptr;
    // The other font also serves when there is a style but no report, or when the style yields no
    // font.
    LogicalFont* font = styled ? styled : otherwise;
    if (!font) return QMSetError(error::memoryFull);
    auto object =
        std::make_unique<RDFieldObjectInCrossTab>(grid, &field, font, style ? style->fontColour : Color{});
    if (auto e = takeFormats(*object, field, style)) return e;
    // Measured after the formats are set. Without a natural size the object keeps the one it was
    // made with.
    if (const auto size = object->GetNaturalSize()) {
      object->SetWidth(size->cx);
      object->SetHeight(size->cy);
    }
    result = std::move(object);
    return 0;
  });
}

}  // namespace vr
