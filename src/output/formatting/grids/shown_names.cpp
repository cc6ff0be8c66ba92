#include "output/formatting/grids/shown_names.h"

#include <numeric>

#include "output/formatting/objects/formatted_field.h"
#include "platform/draw/scripts.h"
#include "report/objects/object_format.h"
#include "report/objects/report_object.h"
#include "report/text/line_runs.h"

namespace vr {
namespace {

constexpr char kEllipsis[] = "…";
constexpr int32_t kRounding = 20;  // twips, by which the words of a line may be wider than the line
constexpr int32_t kGap = 60;       // twips, between names that have no margins

std::unique_ptr<RDParagraph> layOut(std::string text, const RDParagraphElement& like,
                                    const ParagraphFormat& format, Size box,
                                    RDReportObject* owner = nullptr) {
  auto run = makeRef<RDTextElement>(std::move(text), like.GetFontColour().GetFont(),
                                    like.GetFontColour().GetColour());
  run->SetCharacterSpacing(like.GetCharacterSpacing());
  auto paragraph = std::make_unique<RDParagraph>(owner, format);
  paragraph->AddElement(std::move(run));
  paragraph->BreakIntoLines({box.cx, box.cy, /*fillAll=*/false});
  return paragraph;
}

// The bottom edge may take a quarter of the last line: that is below its letters.
bool isWhole(const RDParagraph& paragraph, int32_t height) {
  const LineList* lines = paragraph.GetLines();
  if (!lines || paragraph.GetLineCount() == 0) return true;
  const uint32_t last = paragraph.GetLineCount() - 1;
  const int32_t bottom = paragraph.GetHeight(), lineHeight = bottom - paragraph.GetLineTop(last);
  return lines->finished && (!last || bottom - lineHeight / 4 <= height);
}

bool cutsWord(const RDParagraph& paragraph) {
  for (uint32_t i = 0; i < paragraph.GetLineCount(); ++i)
    if (paragraph.GetLineSplit(i)) return true;
  return false;
}

std::string shortened(std::string_view text, const FitTest& fits) {
  std::string kept(text.substr(0, fittingBeginning(text, fits)));
  kept.erase(kept.find_last_not_of(' ') + 1);
  return kept + kEllipsis;
}

ErrorCode markParagraph(PFFormattedLinesObject& object, const RDParagraph& paragraph, int32_t height) {
  if (paragraph.GetElements().size() != 1 || isWhole(paragraph, height)) return 0;
  const RDParagraphElement& run = paragraph.GetElement(0);
  const Size box{paragraph.GetLines()->width, height};
  auto lay = [&](std::string text) {
    return layOut(std::move(text), run, paragraph.GetFormat(), box, paragraph.GetOwner());
  };
  auto marked = makeRef<RDParagraphArray>();
  marked->Add(lay(shortened(run.GetText(), [&](std::string_view part) {
    return isWhole(*lay(std::string(part) + kEllipsis), height);
  })));
  return object.ShowInstead(std::move(marked));
}

// Numbers that must not be cut show that themselves.
void markValue(PFFormattedFieldObject& object, const FLValueFormat& value, int32_t width) {
  if (!value.FontColour || !value.FontColour->font || !value.AllowFieldClipping) return;
  const Advances& advances = value.FontColour->font->GetAdvances();
  const std::string text = value.GetKeyText();
  if (advances.width(text) <= width + kRounding) return;
  FLValueFormat marked;
  marked.Alignment = value.Alignment;
  marked.CanGrow = false;
  marked.FontColour = value.FontColour;
  marked.Text = shortened(
      text, [&](std::string_view part) { return advances.width(std::string(part) + kEllipsis) <= width; });
  object.SetValueText(std::move(marked));
}

}  // namespace

int32_t WidthForText(const std::string& text, const RDFontColour& look, Size box, int32_t widest) {
  const LogicalFont* font = look.GetFont();
  if (!font || text.empty() || box.cx >= widest) return box.cx;
  const int32_t oneLine = font->GetAdvances().width(text) + kRounding;
  if (oneLine <= box.cx) return box.cx;
  const RDTextElement like({}, look.GetFont(), look.GetColour());
  auto isEnough = [&](int32_t width) {
    const auto paragraph = layOut(text, like, {}, {width, box.cy});
    return isWhole(*paragraph, box.cy) && !cutsWord(*paragraph);
  };
  int32_t low = box.cx, high = std::min(oneLine + kGap, widest);
  if (isEnough(low)) return low;
  if (box.cy < 2 * lineHeightOf(font->GetMetrics())) return high;
  while (high - low > kRounding) {
    const int32_t tried = std::midpoint(low, high);
    (isEnough(tried) ? high : low) = tried;
  }
  return high;
}

ErrorCode MarkIfCut(PFFormattedLinesObject& object) {
  const RDReportObjectFormatInstance* format = object.GetFormatInstance();
  if (!object.IsVisible() || (format && isTurned(format->rotation))) return 0;
  const Rect& insets = object.GetReportObject().contentInsets;
  const Size room{object.GetSize().cx - insets.left - insets.right,
                  object.GetSize().cy - insets.top - insets.bottom};
  if (object.IsFieldInCrossTab())
    if (auto& field = static_cast<PFFormattedFieldObject&>(object); field.GetValueText()) {
      markValue(field, *field.GetValueText(), room.cx);
      return 0;
    }
  const RDParagraphArray* paragraphs = object.GetParagraphs();
  return paragraphs && paragraphs->GetSize() == 1 ? markParagraph(object, *(*paragraphs)[0], room.cy) : 0;
}

}  // namespace vr
