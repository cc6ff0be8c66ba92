#include "output/formatting/grids/shown_names.h"

#include <numeric>

#include "report/text/cut_text.h"
#include "report/text/line_runs.h"

namespace vr {
namespace {

constexpr int32_t kRounding = 20;  // twips, by which the words of a line may be wider than the line
constexpr int32_t kGap = 60;       // twips, between names that have no margins

bool cutsWord(const RDParagraph& paragraph) {
  for (uint32_t i = 0; i < paragraph.GetLineCount(); ++i)
    if (paragraph.GetLineSplit(i)) return true;
  return false;
}

// Whether the box shows all of the text, and cuts no word in two.
bool fitsInto(Size box, const std::string& text, const RDFontColour& look) {
  const LineRoom room{box.cx, box.cy, /*fillAll=*/false};
  RDParagraphArray name;
  name.Add(std::make_unique<RDParagraph>())
      .AddElement(makeRef<RDTextElement>(text, look.GetFont(), look.GetColour()));
  name.BreakAllParagraphs(room);
  return ShowsAll(name, room) && !cutsWord(*name[0]);
}

}  // namespace

int32_t WidthForText(const std::string& text, const RDFontColour& look, Size box, int32_t widest) {
  const LogicalFont* font = look.GetFont();
  if (!font || text.empty() || box.cx >= widest) return box.cx;
  const int32_t oneLine = font->GetAdvances().width(text) + kRounding;
  if (oneLine <= box.cx) return box.cx;
  const auto isEnough = [&](int32_t width) {
    return fitsInto({width, box.cy}, text, look);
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

}  // namespace vr
