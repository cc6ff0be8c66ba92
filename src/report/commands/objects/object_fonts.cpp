#include "report/commands/objects/object_fonts.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "framework/draw/font_manager.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/formats/border.h"
#include "report/objects/field_object.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

int32_t heightOfLine(const LogicalFont& font) {
  const FontMetrics& metrics = font.GetMetrics();
  return metrics.ascent + metrics.descent + metrics.externalLeading;
}

// Whoever names a font may leave its character set open.
bool isSameFont(const FontKey& one, const FontKey& other) {
  const auto look = [](const FontKey& key) {
    return std::tie(key.face, key.size, key.weight, key.italic, key.underline, key.strikeout);
  };
  return look(one) == look(other);
}

// Answers the size at which the object shows as much in the new font as it does now.
Size sizeInFont(const RDReportObject& object, const LogicalFont& before, const LogicalFont& font) {
  Size size = object.GetSize();
  const int32_t oldLine = heightOfLine(before), oldWidth = before.GetMetrics().aveCharWidth;
  const int32_t newLine = heightOfLine(font), newWidth = font.GetMetrics().aveCharWidth;
  if (std::min({oldLine, oldWidth, newLine, newWidth}) <= 0) return size;
  size.cx = int32_t(int64_t(size.cx) * newWidth / oldWidth);
  const int32_t lines = object.IsFieldObject() ? 1 : std::max(size.cy / oldLine, 1);
  const int32_t needed = lines * newLine;
  if (!object.MayGrow() || needed > size.cy) size.cy = needed;
  return size;
}

bool resizesWithFont(const RDReportObject& object) {
  const RDFieldDefinition* field = object.IsFieldObject() ? object.GetFieldDefinition() : nullptr;
  const FieldType type = field ? field->GetValueType() : FieldType::Unknown;
  return object.IsTextObject() ||
         (object.IsFieldObject() && type != FieldType::String && type != FieldType::PersistentMemo);
}

ErrorCode runOnce(RDReportObject& object, const MoveResizeRequest& request) {
  MoveResizeCommand move(*object.GetReportDefinition()->GetDocument(), object, request);
  return move.Do();
}

ErrorCode resizeFor(RDReportObject& object, const LogicalFont* font) {
  const LogicalFont* before = object.GetFont();
  if (!before || !font || !resizesWithFont(object) || isSameFont(before->GetKey(), font->GetKey())) return 0;
  const Size size = sizeInFont(object, *before, *font);
  return size == object.GetSize() ? 0 : runOnce(object, resizeForFont(object, size, *font));
}

}  // namespace

MoveResizeRequest resizeForFont(const RDReportObject& object, Size size, const LogicalFont& font) {
  MoveResizeRequest request{.rect = Rect{0, 0, size.cx, size.cy}.moved(object.GetPosition()),
                            .newBaseline = font.GetMetrics().ascent};
  if (!object.FindGuidelineConnection()) return request;
  request.arrange = !object.GetSection()->GetSectionOptions()->freeFormPlacement;
  request.oldBaseline = object.GetBaselineOrHeight();
  return request;
}

MoveResizeRequest makeRoomForBorder(const RDReportObject& object, const RDAdornmentType& border) {
  const Rect content = object.GetContentRect(), outer = border->GetOuterRect(content);
  const int32_t baseline = object.GetBaselineOrHeight();
  return {.rect = content.moved({std::max(-outer.left, 0), std::max(-outer.top, 0)}),
          .newBaseline = baseline,
          .oldBaseline = object.FindGuidelineConnection() ? baseline : 0,
          .oldOuterHeight = object.GetFullRect().height()};
}

ErrorCode SetObjectFontColour(RDReportObject& object, const RDFontColour& look) {
  if (!object.IsFieldObject() && !object.IsTextObject()) return QMSetError(error::notSupported);
  if (auto e = resizeFor(object, look.GetFont())) return e;
  if (auto e = object.GetReportDefinition()->SetObjectProperty(object, look)) return e;
  object.RefreshTextProxy();
  return 0;
}

ErrorCode SetObjectFont(RDReportObject& object, const FontCharFormat& changes, std::optional<Color> colour) {
  const LogicalFont* before = object.GetFont();
  if (!before || (!object.IsFieldObject() && !object.IsTextObject())) return QMSetError(error::notSupported);
  LogicalFont* font = object.GetReportDefinition()->GetFontManager()->GetFontForCharFormat(changes, *before);
  if (!font) return QMSetError(error::memoryFull);
  if (auto e = resizeFor(object, font)) return e;
  if (auto* text = dynamic_cast<RDTextObject*>(&object)) {
    if (!text->ApplyCharFormat(changes)) return QMSetError(error::memoryFull);
    if (colour) text->SetTextColour(*colour);
  } else {
    RDFontColour look = *object.GetFontColour();
    look.SetFont(font);
    if (colour) look.SetColour(*colour);
    if (auto e = static_cast<RDFieldObject&>(object).SetFontColour(look)) return e;
  }
  object.RefreshTextProxy();
  return 0;
}

ErrorCode SetObjectBorder(RDReportObject& object, const RDAdornmentType& border) {
  const MoveResizeRequest request = makeRoomForBorder(object, border);
  if (auto e = object.SetAdornment(border)) return e;
  return runOnce(object, request);
}

ErrorCode SetObjectsFont(ReportObjects objects, const FontCharFormat& changes) {
  for (RDReportObject* object : objects)
    if (object->IsFieldObject() || object->IsTextObject())
      if (auto e = SetObjectFont(*object, changes)) return e;
  return 0;
}

ErrorCode SetObjectsFontName(ReportObjects objects, std::string face) {
  return SetObjectsFont(objects, {.mask = CFM_FACE, .faceName = std::move(face)});
}

ErrorCode SetObjectsFontSize(ReportObjects objects, double points) {
  return SetObjectsFont(objects, {.mask = CFM_SIZE, .size = uint32_t(std::lround(points * kTwipsPerPoint))});
}

ErrorCode SetObjectsFontStyle(ReportObjects objects, VRChangeFontStyle style, bool on) {
  switch (style) {
    case vrCFSBold:
      return SetObjectsFont(objects, {.mask = CFM_BOLD, .weight = on ? kBoldFontWeight : kNormalFontWeight});
    case vrCFSItalic: return SetObjectsFont(objects, {.mask = CFM_ITALIC, .effects = on ? CFE_ITALIC : 0u});
    case vrCFSUnderline:
      return SetObjectsFont(objects, {.mask = CFM_UNDERLINE, .effects = on ? CFE_UNDERLINE : 0u});
  }
  return QMSetError(error::notSupported);
}

}  // namespace vr
