/*
 * Turns laid-out pages into absolutely positioned HTML elements. Write takes one page and goes
 * down from sheet to section, object, line and run; a subreport starts again with a sheet inside
 * its object. Places are written relative to origin_, which each enclosing element replaces and
 * then puts back. Fonts, borders and paper sizes are gathered on the way as numbered CSS rules, so
 * GetHead has to be called after the last Write, though its text comes first in the document.
 */
#include "plugins/export/common/html/html_pages.h"

#include <algorithm>
#include <charconv>

#include "framework/app/message.h"
#include "model/enums.h"
#include "platform/base/enum_size.h"
#include "platform/base/units.h"
#include "plugins/export/common/html/html_text.h"
#include "plugins/export/common/pages/typed_runs.h"
#include "plugins/export/common/safe_link.h"
#include "text_ids.h"

namespace vr {
namespace {

// std::to_chars knows no locale, so the decimal sign is the point that CSS needs, and the fixed
// format keeps exponents out. 30 twips, at 20 to the point, become 1.5pt.
std::string points(int64_t twips) {
  if (!twips) return "0";
  char text[32];
  const auto end =
      std::to_chars(text, std::end(text), double(twips) / kTwipsPerPoint, std::chars_format::fixed);
  return std::string(text, end.ptr) + "pt";
}

std::string cssColour(Color colour) {
  std::string text = "#";
  for (const uint8_t part : {redOf(colour), greenOf(colour), blueOf(colour)})
    for (const int shift : {4, 0}) text += "0123456789abcdef"[part >> shift & 15];
  return text;
}

// A name between quotes, within a <style> element.
std::string cssString(std::string_view text) {
  std::string quoted = "'";
  // A quote or backslash would end or change the string, and a < could begin the end tag of the
  // style element. The cast lets bytes from 0x80 on through, so names in UTF-8 stay whole.
  for (const char c : text)
    if (uint8_t(c) >= ' ' && c != '\'' && c != '\\' && c != '<' && c != '\x7F') quoted += c;
  return quoted + "'";
}

std::string_view genericFamily(uint8_t pitchAndFamily) {
  constexpr uint8_t kFamily = 0xF0, kRoman = 0x10, kModern = 0x30;
  const uint8_t family = pitchAndFamily & kFamily;
  return family == kRoman ? "serif" : family == kModern ? "monospace" : "sans-serif";
}

// The line height is ascent plus descent, so the baseline lies one ascent below the top of the
// element, which writeLines counts on. A weight of 0 is invalid in CSS and would cost the whole
// font declaration, hence at least 1.
std::string styleOfFont(const UsedFont& used) {
  const PageFont& font = used.font;
  std::string css = font.italic ? "font:italic " : "font:";
  css += std::to_string(std::max<int>(font.weight, 1)) + ' ' + points(font.size) + '/' +
         points(used.ascent + used.descent) + ' ' + cssString(font.face) + ',';
  css += genericFamily(font.pitchAndFamily);
  css += ";color:" + cssColour(font.colour);
  if (font.underline || font.strikeout)
    css += std::string(";text-decoration:") + (font.underline ? "underline" : "") +
           (font.strikeout ? " line-through" : "");
  return css;
}

// ---- Borders

std::string_view cssLine(int32_t style) {
  constexpr std::string_view kLines[] = {"none", "solid", "double", "dashed", "dotted"};
  static_assert(std::size(kLines) == enumSize<VRLineStyle>());
  // A negative style becomes huge as size_t and so gives "none", like one past the end.
  return kLines[size_t(style) < std::size(kLines) ? size_t(style) : 0];
}

std::string backgroundOf(const PageBorder& border) {
  constexpr int kNoLines = -1;
  constexpr int kAngles[][2] = {
      // at which lines follow each other, by PageBorder::fillStyle from 2 on
      {0, kNoLines}, {90, kNoLines}, {0, 90}, {135, kNoLines}, {45, kNoLines}, {45, 135}};
  if (border.background == kTransparent || !border.fillStyle) return "";
  const std::string colour = cssColour(border.background);
  // For a solid background, which is style 1, the number wraps around and is too large.
  const size_t hatch = size_t(border.fillStyle) - 2;
  if (hatch >= std::size(kAngles)) return ";background:" + colour;
  std::string css;
  // Each angle adds a layer of stripes .5pt wide that repeat every 6pt, transparent between them.
  // Style 4 has hatch 2 with the angles 0 and 90, so two gradients, joined by a comma, make a
  // grid.
  for (const int angle : kAngles[hatch])
    if (angle != kNoLines)
      css += (css.empty() ? ";background:" : ",") + ("repeating-linear-gradient(" + std::to_string(angle)) +
             "deg," + colour + " 0 .5pt,transparent .5pt 6pt)";
  return css;
}

std::string styleOfBorder(const PageBorder& border, const PageFrame& frame) {
  constexpr int32_t kHairline = 5;  // twips
  std::string styles, widths;
  // The CSS shorthands expect the sides in just this order. Each entry begins with a blank, and
  // substr(1) drops the first.
  for (const PageFrame::Side& side : {frame.top, frame.right, frame.bottom, frame.left}) {
    styles.append(" ").append(cssLine(side.style));
    // A side with a line is at least 5 twips, or .25pt, wide, even if its own width is 0.
    widths += ' ' + points(side.style ? std::max(side.width, kHairline) : 0);
  }
  std::string css = "border-style:" + styles.substr(1);
  css += ";border-width:" + widths.substr(1);
  css += ";border-color:" + cssColour(border.colour) + backgroundOf(border);
  if (border.corner.cx && border.corner.cy)
    css += ";border-radius:" + points(border.corner.cx / 2) + '/' + points(border.corner.cy / 2);
  if (frame.shadow)
    css +=
        ";box-shadow:" + points(frame.shadow) + ' ' + points(frame.shadow) + " 0 " + cssColour(border.colour);
  return css;
}

// ---- Pictures

std::string base64(std::string_view bytes) {
  constexpr char kDigits[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  std::string text;
  text.reserve((bytes.size() + 2) / 3 * 4);
  // Three bytes make four digits of 6 bits. Missing bytes count as 0, and n bytes fill n + 1
  // digits before = takes the rest: the single byte 0x41 gives 0x410000, so digit 16, a Q, twice,
  // and then "==".
  for (; !bytes.empty(); bytes.remove_prefix(std::min<size_t>(bytes.size(), 3))) {
    uint32_t bits = 0;
    for (size_t i = 0; i < 3; ++i) bits = bits << 8 | (i < bytes.size() ? uint8_t(bytes[i]) : 0);
    for (size_t i = 0; i < 4; ++i) text += i <= bytes.size() ? kDigits[bits >> (18 - 6 * i) & 63] : '=';
  }
  return text;
}

}  // namespace

void HtmlPages::Write(const PageContent& page, std::string& to) {
  page_ = &page;
  to_ = &to;
  fonts_.TurnTo(page);
  const Size paper{page.leftMargin + std::max(page.width, page.printable.cx) + page.rightMargin,
                   page.topMargin + page.printable.cy + page.bottomMargin};
  // The first size has number 0 and becomes the unnamed @page rule in GetHead, so only pages of
  // another size have to name theirs, as in page:paper1.
  const size_t kind = size_t(std::ranges::find(papers_, paper) - papers_.begin());
  if (kind == papers_.size()) papers_.push_back(paper);
  to += "<div class=\"page\" id=\"page" + std::to_string(page.number) +
        "\" style=\"width:" + points(paper.cx) + ";height:" + points(paper.cy) +
        (kind ? ";page:paper" + std::to_string(kind) : "") + "\">\n";
  // Content is counted from the corner inside the margins. With a left margin of 720 the origin is
  // -720, and an object at 0 comes to stand at 720 twips, or 36pt.
  origin_ = {-page.leftMargin, -page.topMargin};
  writeSheet(page);
  to += "</div>\n";
}

void HtmlPages::writeShapes(const std::vector<DrawnShape>& shapes) {
  for (const DrawnShape& shape : shapes)
    writeBorder(shape.border, shape.rect, shape.openTop, shape.openBottom);
}

// Nothing has a z-index, so later elements cover earlier ones. Hence the order: all backgrounds,
// then boxes and lines, then the objects, and the grid lines on top. Were a background written
// together with the objects of its section, it would hide the boxes beneath them.
void HtmlPages::writeSheet(const PageSheet& sheet) {
  for (const PageSection& section : sheet.sections)
    if (section.background != kTransparent) {
      beginElement("div", "", section.rect);
      to_->append(";background:").append(cssColour(section.background)).append("\"></div>\n");
    }
  for (auto* shapes : {&sheet.boxes, &sheet.lines}) writeShapes(*shapes);
  for (const PageSection& section : sheet.sections) {
    if (std::ranges::none_of(section.objects, &PageObject::shown)) continue;
    beginElement("div", "clip", section.rect);
    *to_ += "\">\n";
    // Children of the section's element are placed from its corner, so the origin moves there
    // until the element is closed.
    const Point outside = std::exchange(origin_, section.rect.topLeft());
    for (const PageObject& object : section.objects)
      if (object.shown) writeObject(section, object);
    origin_ = outside;
    *to_ += "</div>\n";
  }
  writeShapes(sheet.gridLines);
}

// Leaves the style attribute open.
void HtmlPages::beginElement(std::string_view tag, std::string_view cssClass, const Rect& rect) {
  // The differences are taken in 64 bits, so that distant coordinates cannot overflow. The caller
  // may append declarations, each with its leading semicolon, and then has to close the quote and
  // the tag.
  to_->append("<").append(tag);
  if (!cssClass.empty()) to_->append(" class=\"").append(cssClass).append("\"");
  *to_ += " style=\"left:" + points(int64_t(rect.left) - origin_.x) +
          ";top:" + points(int64_t(rect.top) - origin_.y) +
          ";width:" + points(int64_t(rect.right) - rect.left) +
          ";height:" + points(int64_t(rect.bottom) - rect.top);
}

size_t HtmlPages::styleOf(std::string css) {
  // The size is read before the insertion, so new styles are numbered from 0 on, while a known one
  // keeps its number. Borders that look the same thus share a class.
  return styles_.try_emplace(std::move(css), styles_.size()).first->second;
}

void HtmlPages::writeBorder(int32_t index, const Rect& rect, bool openTop, bool openBottom) {
  // An index below 0 becomes huge as size_t and means no border, like one past the end.
  if (size_t(index) >= page_->borders.size()) return;
  const PageBorder& border = page_->borders[size_t(index)];
  const PageFrame frame = frameOf(border, rect, openTop, openBottom);
  const bool hasLines = frame.left.style || frame.top.style || frame.right.style || frame.bottom.style;
  if (!hasLines && !border.dropShadow && border.background == kTransparent) return;
  beginElement("div", "b" + std::to_string(styleOf(styleOfBorder(border, frame))), frame.rect);
  *to_ += "\"></div>\n";
}

// A text that leaves its box is cut there, as on the page. One that fits is not: a browser's letters may be a
// little wider. The blanks at the end of a line may hang over a tight box.
bool HtmlPages::leavesBox(const PageObject& object, const Rect& box) const {
  constexpr int32_t kNotable = 60;  // twips
  // The first run of a line gives its left edge and the last one its right, with 60 twips, or 3pt,
  // to spare. Downwards only the baseline counts, so tails may hang below the box without a cut.
  return std::ranges::any_of(object.lines, [&](const PageLine& line) {
    std::vector<TypedRun> runs = runsOf(line, fonts_);
    if (!runs.empty() && !runs.back().rightToLeft) dropBlanksAtEnd(runs.back());
    return !runs.empty() && (line.baseline > box.bottom || runs.front().x < box.left - kNotable ||
                             runs.back().end() > int64_t(box.right) + kNotable);
  });
}

void HtmlPages::writeObject(const PageSection& section, const PageObject& object) {
  // The border is an element of its own before the content, so it is neither turned nor cut with
  // it, and it is written even if the object has nothing else.
  writeBorder(object.border, object.rect, object.openTop, object.openBottom);
  std::string link;
  if (object.subreport.empty())  // which may have links itself
    link = hooks_.linkOf ? hooks_.linkOf(section, object) : std::string(safeLink(object.link));
  const std::string image = imageOf(object);
  if (link.empty() && image.empty() && object.lines.empty() && object.subreport.empty()) return;

  // An element is turned around its corner, which then lies at another corner of the text.
  const Rect upright = uprightBoxOf(object), &box = image.empty() ? upright : object.rect;
  // At 90 the element starts at the lower left of the text box and is turned by -90deg, so that
  // its width runs upwards and its height to the right. At 270 it starts at the upper right, and
  // its width runs downwards and its height to the left.
  const Point corner = object.rotation == 90    ? Point{object.textBox.left, object.textBox.bottom}
                       : object.rotation == 270 ? Point{object.textBox.right, object.textBox.top}
                                                : box.topLeft();
  const bool isCut = !object.subreport.empty() || leavesBox(object, box);
  beginElement(link.empty() ? "div" : "a", isCut ? "clip" : "",
               {corner.x, corner.y, int32_t(int64_t(corner.x) + box.right - box.left),
                int32_t(int64_t(corner.y) + box.bottom - box.top)});
  // Without this origin, CSS would turn the element around its middle, and the corner chosen above
  // would be wrong.
  if (object.rotation)
    *to_ += std::string(";transform-origin:0 0;transform:rotate(") +
            (object.rotation == 90 ? "-90deg)" : "90deg)");
  *to_ += '"';
  if (!object.toolTip.empty()) *to_ += " title=\"" + htmlText(object.toolTip) + '"';
  if (!link.empty()) {
    *to_ += " href=\"" + htmlText(link) + '"';
    if (!hooks_.linkTarget.empty()) *to_ += " target=\"" + htmlText(hooks_.linkTarget) + '"';
  }
  *to_ += '>' + image;
  // The children are placed within the upright box even if the element stands at another corner,
  // as the transform turns them along with it.
  const Point outside = std::exchange(origin_, box.topLeft());
  writeLines(object, box);
  for (const PageSheet& subreport : object.subreport) writeSheet(subreport);
  origin_ = outside;
  *to_ += link.empty() ? "</div>\n" : "</a>\n";
}

// Everything that reads HTML knows <img>. A picture that comes again, as a letterhead does, stands within the
// document once more, and all later pages show that one.
std::string HtmlPages::imageOf(const PageObject& object) {
  const std::string file = pictures_.Of(*page_, object);
  if (file.empty()) return "";
  const std::string text = htmlText(object.toolTip);
  if (hooks_.addressOf) return "<img alt=\"" + text + "\" src=\"" + htmlText(hooks_.addressOf(file)) + "\">";
  // A picture shown five times has its data in the document twice: in an img, then in an svg image
  // with an id, to which the third and all later showings refer. Pictures are told apart by the
  // hash of their bytes.
  const size_t hash = std::hash<std::string>()(file);
  const int times = std::min(++timesShown_[hash], 3);
  const std::string id = "picture" + std::to_string(hash),
                    svg = "<svg role=\"img\" aria-label=\"" + text + "\">";
  if (times == 3) return svg + "<use href=\"#" + id + "\"/></svg>";
  const std::string data =
      (isJpeg(file) ? "data:image/jpeg;base64," : "data:image/png;base64,") + base64(file);
  if (times == 1) return "<img alt=\"" + text + "\" src=\"" + data + "\">";
  // The percentages follow the svg around each use, so one picture fills places of different
  // sizes.
  return svg + "<image id=\"" + id +
         "\" width=\"100%\" height=\"100%\" preserveAspectRatio=\"none\" href=\"" + data + "\"/></svg>";
}

void HtmlPages::writeLines(const PageObject& object, const Rect& box) {
  for (const PageLine& line : object.lines) {
    std::vector<TypedRun> runs = runsOf(line, fonts_);
    const Anchor anchor = anchorOf(runs, box);
    std::ranges::stable_sort(runs, {}, &TypedRun::place);  // as it is read aloud, and copied
    for (size_t i = 0; i < runs.size(); ++i) {
      const TypedRun& run = runs[i];
      size_t last = i;
      while (last + 1 < runs.size() && isFollowed(runs[last], runs[last + 1])) ++last;
      *to_ += "<span class=\"f" + std::to_string(run.font->number) + '"';
      if (run.rightToLeft) *to_ += " dir=\"rtl\"";
      *to_ += " style=\"top:" + points(int64_t(line.baseline) - run.font->ascent - box.top);
      // The side that is fixed stays exact if the browser's letters differ in width: a line
      // anchored at the right grows or shrinks at its left.
      if (anchor == Anchor::Right)
        *to_ += ";right:" + points(box.right - runs[last].end());
      else
        *to_ += ";left:" + points(run.left() - box.left);
      // With both sides set, the element is as wide as the run was on the page, and the browser
      // centres its own letters in it. Several runs keep their left places.
      if (anchor == Anchor::Center && runs.size() == 1)
        *to_ += ";right:" + points(box.right - run.end()) + ";text-align:center";
      if (run.widerBlanks) *to_ += ";word-spacing:" + points(run.widerBlanks);
      *to_ += "\">";
      // Spaced letters stand in cells, and those that follow each other within one element.
      if (!run.cellWidth) *to_ += htmlText(run.text);
      // A cell reaches to the left edge of the next run: edges at 100 and 160 and an end at 220
      // give two cells of 60 twips, or 3pt. The indent moves the letters to their x within the
      // cell. While i moves on, run stays the first of the group.
      for (; run.cellWidth && i <= last; ++i) {
        const int64_t end = i < last ? runs[i + 1].left() : runs[i].end();
        *to_ += "<span class=\"f" + std::to_string(runs[i].font->number) +
                "\" style=\"width:" + points(end - runs[i].left()) +
                ";text-indent:" + points(runs[i].x - runs[i].left()) + "\">" + htmlText(runs[i].text) +
                "</span>";
      }
      // The loop over cells ends one past last, so i steps back for the outer loop to go on with
      // the run after the group.
      i = last;
      *to_ += "</span>";
    }
  }
}

std::string HtmlPages::GetHead(std::string_view title) const {
  std::string head = "<!DOCTYPE html>\n<html>\n<head>\n<meta charset=\"utf-8\">\n<title>" +
                     htmlText(title.empty() ? "Report" : title) + "</title>\n<style>\n";
  // Without paper of its own, a wide page would lose its right side when a browser prints it.
  for (size_t i = 0; i < papers_.size(); ++i)
    head += "@page" + (i ? " paper" + std::to_string(i) : "") + "{size:" + points(papers_[i].cx) + ' ' +
            points(papers_[i].cy) + ";margin:0}\n";
  // A browser rounds the place of a line, so its accents and tails may stand out of the section by a pixel.
  head +=
      "body{margin:0}\n"
      ".page{position:relative;overflow:hidden;break-after:page;print-color-adjust:exact}\n"
      ".page *{position:absolute;box-sizing:border-box}\n"
      ".page span{white-space:pre}\n"
      ".page span span{position:static;display:inline-block}\n"
      ".page img,.page svg{width:100%;height:100%;image-orientation:none}\n"
      ".page .clip{clip-path:inset(-1px 0)}\n"
      ".navigator{padding:6pt;font:10pt sans-serif}\n"
      "@media print{.navigator{display:none}}\n";
  for (const UsedFont& font : fonts_.all())
    head += ".f" + std::to_string(font.number) + '{' + styleOfFont(font) + "}\n";
  // The map is sorted by CSS text, so the numbers come in no order; each rule carries the number
  // that styleOf gave to the elements.
  for (auto& [css, number] : styles_) head += ".b" + std::to_string(number) + '{' + css + "}\n";
  return head + "</style>\n</head>\n<body>\n";
}

std::string htmlNavigator(const HtmlPageLinks& links, uint32_t page, uint32_t pages) {
  // The links are held by reference, since the loop below knows the refresh link by its address.
  // Copies would never match it.
  const struct {
    uint32_t text;
    const std::string& link;
  } kWays[] = {{textId::exportFirstPage, links.first},
               {textId::exportPreviousPage, links.previous},
               {textId::exportNextPage, links.next},
               {textId::exportLastPage, links.last},
               {textId::exportRefreshPage, links.refresh}};
  std::string html = "<div class=\"navigator\" role=\"navigation\">";
  for (auto& way : kWays) {
    if (&way.link == &links.refresh && way.link.empty()) continue;
    const std::string text = htmlText(resourceText(way.text));
    html += way.link.empty() ? text + ' ' : "<a href=\"" + htmlText(way.link) + "\">" + text + "</a> ";
  }
  const uint32_t place = pages ? textId::exportPageOfPages : textId::exportPageNumber;
  const auto text = formatMessage(place, {std::to_string(page), std::to_string(pages)});
  return html + htmlText(text.value_or("")) + "</div>\n";
}

}  // namespace vr
