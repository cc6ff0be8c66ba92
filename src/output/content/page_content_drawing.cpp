// Draws a page that was read. It looks as the formatted page does.
#include "framework/picture/global_dib.h"
#include "output/content/page_fonts.h"
#include "output/content/page_records.h"
#include "output/formatting/clip_scope.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/metafile.h"
#include "platform/draw/scripts.h"
#include "platform/draw/target.h"
#include "platform/print/printer.h"
#include "report/formats/border.h"

namespace vr {
namespace {

constexpr int32_t kOverhang = kTwipsPerInch;  // beyond the end of a text that fits, for slanted letters

// Turns the numbers of a page's border record back into the border type that can draw and measure
// itself. drawBorder and frameOf both go through here, so a border is measured with the same
// values with which it is drawn.
RDAdornmentTypeInstance valuesOf(const PageBorder& border) {
  RDAdornmentTypeInstance values;
  values.leftLineStyle = VRLineStyle(border.left);
  values.rightLineStyle = VRLineStyle(border.right);
  values.topLineStyle = VRLineStyle(border.top);
  values.bottomLineStyle = VRLineStyle(border.bottom);
  values.dropShadow = border.dropShadow;
  values.borderColour = border.colour;
  values.backColour = border.background;
  values.lineWidth = border.lineWidth;
  values.fillStyle = FillStyle(border.fillStyle);
  values.keepsGap = border.keepsGap;
  values.placement = BorderPlacement(border.placement);
  values.corner = border.corner;
  return values;
}

class PagePainter {
 public:
  // Fonts are added in the order of page.fonts, so that the font number of a text finds the same
  // entry in fonts_ and in page_.fonts. The context keeps a pointer to the measuring context
  // within fonts_. For this reason fonts_ is declared before context_: it is built first and
  // destroyed last.
  PagePainter(const PageContent& page, CDC& dc) : page_(page), context_(dc) {
    for (const PageFont& font : page.fonts) fonts_.Add(font);
    QMDrawContext& measuring = fonts_.GetMeasuringContext();
    context_.SetReferenceContext(&measuring);
    // Only on a printer of the same resolution are the fonts those of the device.
    context_.SetPrinterContext(dc.GetDeviceCaps(TECHNOLOGY) == DeviceInfo::Printer &&
                               dc.GetDeviceCaps(LOGPIXELSX) == measuring.GetDC()->GetDeviceCaps(LOGPIXELSX));
    // Text must leave the backgrounds and pictures drawn before it visible between its letters.
    dc.SetBkOpaque(false);
  }
  ~PagePainter() { context_.DetachDC(); }

  // Paints from back to front: section backgrounds, boxes, lines, the objects of each section,
  // then grid lines. A subreport comes back here as a sheet of its own, so the same order holds
  // within it.
  void draw(const PageSheet& sheet) {
    for (const PageSection& section : sheet.sections) {
      const Brush brush{BrushStyle::Solid, section.background};
      if (section.background != kTransparent) context_.FillRect(section.rect, &brush);
    }
    for (auto* shapes : {&sheet.boxes, &sheet.lines}) draw(*shapes);
    for (const PageSection& section : sheet.sections) {
      // An object that is larger than its section is cut at the section's edge. The scope ends
      // with each turn, so the next section starts without this clip.
      const ClipScope scope(context_, section.rect);
      for (const PageObject& object : section.objects)
        if (object.shown) draw(object);
    }
    // Grid lines come after all objects and outside the clips of the sections, so the background
    // of a cell can't cover them.
    for (const DrawnShape& line : sheet.gridLines) drawGridLine(line);
  }

 private:
  void draw(const std::vector<DrawnShape>& shapes) {
    for (const DrawnShape& shape : shapes)
      drawBorder(shape.border, shape.rect, {.openTop = shape.openTop, .openBottom = shape.openBottom});
  }

  // One that has a width is a filled box. It lies before the edge that it marks, and never vanishes.
  void drawGridLine(const DrawnShape& line) {
    // Only a box that has a width in twips but none in device pixels goes past the next line. It
    // then grows by one pixel to the left or upwards: with left and right both 20, left becomes
    // 19. A side that already has pixels, such as 20 to 23, stays as it is.
    Rect box = context_.TwipsRectToDevice(line.rect);
    if (line.rect.empty() || !box.empty()) return drawBorder(line.border, line.rect, {});
    // A border of -1 becomes a huge number as size_t, so this one comparison turns away both
    // negative numbers and those past the end. Borders and pictures of objects are tested in the
    // same way.
    if (size_t(line.border) >= page_.borders.size()) return;
    box.left = std::min(box.left, box.right - 1);
    box.top = std::min(box.top, box.bottom - 1);
    const Color colour = page_.borders[size_t(line.border)].background;
    if (colour != kTransparent) context_.GetDC()->FillRect(box, {BrushStyle::Solid, colour});
  }

  void drawBorder(int32_t border, const Rect& box, const BorderDrawing& how) {
    if (size_t(border) < page_.borders.size())
      valuesOf(page_.borders[size_t(border)]).Draw(box, context_, how);
  }

  // The border goes first because its background fills the rectangle on which the picture and the
  // text then lie.
  void draw(const PageObject& object) {
    drawBorder(object.border, object.rect, {.openTop = object.openTop, .openBottom = object.openBottom});
    if (size_t(object.picture) < page_.pictures.size())
      drawPicture(page_.pictures[size_t(object.picture)], object.rect);
    if (!object.lines.empty()) drawLines(object);
    for (const PageSheet& subreport : object.subreport) {
      // The sheets of a subreport are drawn without an offset, so their rectangles count from the
      // same origin as the page around them. The clip keeps them within this object.
      const ClipScope scope(context_, object.textBox);
      draw(subreport);
    }
  }

  // The bytes don't come with a kind, so the forms are tried in turn: a picture file, a metafile,
  // and at last a packed bitmap, which is taken without a test.
  void drawPicture(const Block& picture, const Rect& place) {
    if (const std::string_view file = bytesOf(picture); isPicture(file)) {
      const Rect to = context_.TwipsRectToDevice(place);
      if (drawJpeg(*context_.GetDC(), file, to)) return;
      // What drawJpeg doesn't take is decoded here. A picture file that can't be decoded draws
      // nothing, and the return keeps it from being tried as a metafile or bitmap.
      if (const auto bitmap = readPictureOnWhite(file))
        context_.GetDC()->DrawBitmap(*bitmap, to, {0, 0, bitmap->width(), bitmap->height()});
      return;
    }
    if (const auto metafile = Metafile::read(bytesOf(picture)))
      return context_.GetDC()->PlayMetafile(*metafile, context_.TwipsRectToDevice(place));
    GlobalDib dib;
    dib.Attach(picture);
    context_.DrawBitmap(dib, place);
  }

  void drawLines(const PageObject& object) {
    QMRotation rotation;
    Rect box = object.textBox;
    if (object.rotation) {
      rotation.Set(object.textBox, object.rotation);
      // The clip and the places of the texts are in the coordinates of unrotated text.
      // PlacedTextOut gets the rotation along with them.
      box = rotation.UnrotateRect(box);
    }
    for (const PageLine& line : object.lines)
      for (const PageText& text : line.texts) {
        LogicalFont* font = fonts_[text.font];
        // A missing font skips only this piece of text. The test for null also guards
        // page_.fonts[text.font] below, since both lists have the same length.
        if (!font || !context_.SelectFont(font, object.rotation)) continue;
        context_.GetDC()->SetTextColor(page_.fonts[text.font].colour);
        Rect clip = box;
        // Text that fits may run over by an inch, text that is too long is cut at the box. With a
        // right edge of 5000, a text at 4000 that is 900 wide gets a clip up to 6440; one that is
        // 1200 wide keeps 5000. The sums use 64 bits because places near the limit of int32_t
        // would overflow.
        if (int64_t(text.x) + text.width <= box.right)
          clip.right = int32_t(std::min<int64_t>(int64_t(box.right) + kOverhang, INT32_MAX));
        // The first letter of a piece may run otherwise than the piece does.
        std::string directed;
        if (text.rightToLeft || needsShaping(text.text))
          directed =
              directionMark(text.rightToLeft ? TextDirection::RightToLeft : TextDirection::LeftToRight);
        context_.PlacedTextOut({{text.x, line.baseline},
                                directed.empty() ? text.text : directed.append(text.text),
                                ETO_CLIPPED,
                                TA_BASELINE,
                                &clip,
                                object.rotation ? &rotation : nullptr});
        // A wide blank carries the font's lines from one spaced letter to the next, but not over a tab.
        const PageFont& look = page_.fonts[text.font];
        const PageText* next = &text == &line.texts.back() ? nullptr : &text + 1;
        // A bridge is needed only under or through letters that are spaced apart: both pieces have
        // a cell width, the same font and the same count of tabs. The last piece of a line has no
        // next one.
        if ((!look.underline && !look.strikeout) || !next || !text.cellWidth || !next->cellWidth ||
            next->font != text.font || next->tabs != text.tabs)
          continue;
        // The single blank gets the whole distance to the next piece as its advance. From 1000 to
        // 1180 it is 180 wide, and the underline runs through without a gap.
        const int32_t bridge = placeOnPage(int64_t(next->x) - text.x);
        context_.PlacedTextOut({{text.x, line.baseline},
                                " ",
                                ETO_CLIPPED,
                                TA_BASELINE,
                                &clip,
                                object.rotation ? &rotation : nullptr},
                               {&bridge, 1});
      }
  }

  const PageContent& page_;
  PageFonts fonts_;
  QMDrawContext context_;
};

}  // namespace

// The shadow is switched off before measuring, so the rectangle ends at the border itself and the
// shadow's width is told apart from it. An open side has neither a style nor a width.
PageFrame frameOf(const PageBorder& border, const Rect& content, bool openTop, bool openBottom) {
  RDAdornmentTypeInstance values = valuesOf(border);
  values.dropShadow = false;
  const BorderDrawing how{.openTop = openTop, .openBottom = openBottom};
  auto side = [&](int32_t style, bool open = false) {
    return open ? PageFrame::Side{} : PageFrame::Side{style, values.GetExtent(VRLineStyle(style))};
  };
  return {.rect = values.GetOuterRect(content, how),
          .left = side(border.left),
          .top = side(border.top, openTop),
          .right = side(border.right),
          .bottom = side(border.bottom, openBottom),
          .shadow = border.dropShadow ? kShadowWidth : 0};
}

void drawPage(const PageContent& page, CDC& dc) {
  PagePainter(page, dc).draw(page);
}

}  // namespace vr
