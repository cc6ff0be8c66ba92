// An object in the design view.
#include "framework/draw/draw_context.h"
#include "framework/draw/font_manager.h"
#include "framework/options/options_store.h"
#include "report/definition/report_definition.h"
#include "report/formats/border.h"
#include "report/objects/object_format.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

// An arm includes the corner pixel itself, so with 3 it reaches two pixels beyond the corner.
constexpr int32_t kCornerMarkLength = 3;  // pixels

}  // namespace

// Answers false with nothing drawn if there is no report, no font manager or no font for new text,
// or if the context cannot select the font.
bool RDReportObject::drawCentred(QMDrawContext& context, std::string_view text, Rect box,
                                 std::optional<Color> colour) const {
  RDReportDefinition* report = GetReportDefinition();
  FontManager* fonts = report ? report->GetFontManager() : nullptr;
  LogicalFont* font = fonts ? GetNewObjectFont(*fonts, NewObjectFontSlot::Text) : nullptr;
  if (!font || !context.SelectFont(font)) return false;
  CDC& dc = *context.GetDC();
  // Without a colour the context's own stays in use. A given one is taken back after the text, so
  // that it does not leak into later drawing.
  const std::optional<Color> before = colour ? std::optional(dc.SetTextColor(*colour)) : std::nullopt;
  dc.SetBkOpaque(false);
  context.DrawText(text, box, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
  if (before) dc.SetTextColor(*before);
  return true;
}

bool RDReportObject::Draw(QMDrawContext& context, Point offset, bool highlighted) {
  const NewReportOptions& options = GetNewReportOptions();
  // Where a formula decides on suppression, the stored value alone says little, so such an object
  // is marked only when highlighted.
  const bool marked = highlighted || (!(*format_)->shown && !format_->HasFormula(ObjectAttribute::Suppress));
  const std::optional<Color> text = marked ? std::optional(options.SuppressedFieldTextColour) : std::nullopt;
  const Rect box = GetContentRect().moved(offset);

  (*border_)->Draw(box, context,
                   marked ? BorderDrawing{*text, options.SuppressedFieldBackColour} : BorderDrawing{});
  if (!IsLineObject()) DrawOutline(context, offset, text.value_or(Color{}));
  return options.ShowObjectsNames ? drawCentred(context, GetName(), box, text)
                                  : DrawContent(context, offset, text);
}

// Marks the corners that no line of the border shows.
void RDReportObject::DrawOutline(QMDrawContext& context, Point offset, Color colour) {
  const Rect box = context.TwipsRectToDevice(GetFullRect().moved(offset));
  const BorderValues& border = **border_;
  struct Side {
    VRLineStyle style;
    int32_t at, inwards;
  };
  // Right and bottom lie one past the last pixel, hence the - 1: with box.right at 50, the marks
  // on the right cover columns 49, 48 and 47.
  const Side across[] = {{border.leftLineStyle, box.left, 1}, {border.rightLineStyle, box.right - 1, -1}};
  const Side down[] = {{border.topLineStyle, box.top, 1}, {border.bottomLineStyle, box.bottom - 1, -1}};
  for (const Side& x : across)
    for (const Side& y : down) {
      // A corner is marked only if neither side that meets there has a line. With a left line
      // alone, the two right corners get marks.
      if (x.style != vrLSNoLine || y.style != vrLSNoLine) continue;
      for (int32_t i = 0; i < kCornerMarkLength; ++i) {
        context.GetDC()->SetPixel({x.at + i * x.inwards, y.at}, colour);
        context.GetDC()->SetPixel({x.at, y.at + i * y.inwards}, colour);
      }
    }
}

}  // namespace vr
