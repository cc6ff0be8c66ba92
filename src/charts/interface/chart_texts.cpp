// The titles and fonts of a graph.
#include <cmath>

#include "charts/interface/chart_interface.h"
#include "charts/interface/graph_look.h"
#include "framework/base/user_language.h"
#include "platform/base/text.h"
#include "platform/base/units.h"
#include "platform/draw/font_catalog.h"

namespace vr {
namespace {

namespace attribute = chartAttribute;

// ---- Titles

template <class Entry>
std::string titleIn(ChartGraph* graph, const Entry& entry) {
  // Stays null if the engine sets no text; that becomes an empty string, as a std::string must not
  // be made from null. The text is copied at once, so callers do not depend on the engine's
  // memory.
  const char* text = nullptr;
  entry(graph, &text);
  return text ? text : "";
}

// ---- Fonts

// The objects that have a font of the style, by the kind of the chart. Where a kind has no such text, the
// font lies with an object of another kind, until the chart becomes one that shows it.
struct ElementFont {
  ChartText text;
  std::array<ChartObject, 2> flat, threeD;
  ChartObject pie;
};
// The order within a pair matters: ApplyElementFonts writes both objects, but ReadElementFonts
// asks only the first. In a flat chart the font of DataTitle goes to both data titles and is read
// back from ChartObject::DataTitle.
constexpr ElementFont kElementFonts[] = {
    {ChartText::Title, {ChartObject::Title}, {ChartObject::Title}, ChartObject::Title},
    {ChartText::Subtitle, {ChartObject::Subtitle}, {ChartObject::Subtitle}, ChartObject::Subtitle},
    {ChartText::Footnote, {ChartObject::Footnote}, {ChartObject::Footnote}, ChartObject::Footnote},
    {ChartText::Legend, {ChartObject::LegendText}, {ChartObject::LegendText}, ChartObject::LegendText},
    {ChartText::GroupsTitle, {ChartObject::GroupsTitle}, {ChartObject::GroupsTitle3D}, ChartObject::PieTitle},
    {ChartText::DataTitle,
     {ChartObject::DataTitle, ChartObject::SecondDataTitle},
     {ChartObject::DataTitle3D, ChartObject::RightDataTitle3D},
     ChartObject::DataTitle},
    {ChartText::SeriesTitle,
     {ChartObject::SeriesTitle3D},
     {ChartObject::SeriesTitle3D},
     ChartObject::SeriesTitle3D},
    {ChartText::GroupLabels,
     {ChartObject::GroupLabels},
     {ChartObject::GroupLabels3D},
     ChartObject::SliceLabel},
    {ChartText::DataLabels,
     {ChartObject::DataLabels},
     {ChartObject::DataLabels3D, ChartObject::RightDataLabels3D},
     ChartObject::DataLabels},
    {ChartText::SeriesLabels,
     {ChartObject::SeriesLabels3D},
     {ChartObject::SeriesLabels3D},
     ChartObject::SeriesLabels3D},
};

// What is left is ChartObject(0), which is none.
std::array<ChartObject, 2> objectsOf(const ElementFont& row, ChartTypeCode type) {
  if (IsPie(type)) return {row.pie};
  return IsThreeD(type) ? row.threeD : row.flat;
}

constexpr int32_t kTenthsPerInch = 720, kScreenUnitsPerInch = 96;
constexpr int32_t kBold = 700, kNormal = 400;

// How many units of a graph a tenth of a point has. 0 without the engine.
double unitsPerTenth(ChartGraph* graph, ChartDrawing* drawing) {
  // The drawing's height in units is set against the graph's height in hundredths of an inch. With
  // 7200 units for a height of 1000, which is 10 inches or 7200 tenths of a point, the answer is
  // 1. A height of 0 answers 0 instead of dividing by it.
  Rect whole;
  int32_t width = 0, height = 0;
  chartBridge::DEGetVirtRect(drawing, &whole);
  chartBridge::GetGraphDocSize(graph, &width, &height);
  return height ? double(whole.height()) * kHundredthsPerInch / (double(height) * kTenthsPerInch) : 0;
}

}  // namespace

// ---- Titles

void DSChartInterface::ApplyTitles(const ChartStyleSettings& style) {
  setTitles(style, style.title(ChartText::Subtitle).text);
}

void DSChartInterface::ApplyInstanceTitles(const ChartStyleSettings& style) {
  if (!graph_) return;
  setTitles(style, makeSubtitle(style));
  const GraphLook graph(graph_);
  // The flags for flat and 3-D charts are all set, whatever the type is now.
  for (const auto& isShown :
       {attribute::ShowTitle, attribute::ShowSubtitle, attribute::ShowFootnote, attribute::ShowGroupsTitle,
        attribute::ShowGroupsTitle3D, attribute::ShowDataTitle, attribute::ShowDataTitle3D,
        attribute::ShowSecondDataTitle, attribute::ShowSeriesTitle3D})
    graph.set(isShown, 1);
}

// A flat chart has no axis for its series: there the series' title names the second data axis.
void DSChartInterface::setTitles(const ChartStyleSettings& style, const std::string& subtitle) {
  if (!graph_) return;
  const ChartTypeCode type = GraphLook(graph_).type();
  auto textOf = [&](ChartText which) {
    return style.title(which).text.c_str();
  };
  chartBridge::SetGraphTitle(graph_, textOf(ChartText::Title));
  chartBridge::SetGraphSubTitle(graph_, subtitle.c_str());
  chartBridge::SetGraphFootNote(graph_, textOf(ChartText::Footnote));
  chartBridge::SetGraphGroupsTitle(graph_, textOf(ChartText::GroupsTitle));
  // A pie has no axes. Its one further title is the groups' title, set above; the axis titles in
  // the graph stay as they are.
  if (IsPie(type)) return;
  chartBridge::SetGraphY1AxisTitle(graph_, textOf(ChartText::DataTitle));
  if (IsThreeD(type)) {
    chartBridge::SetGraphY2AxisTitle(graph_, textOf(ChartText::DataTitle));
    chartBridge::SetGraphSeriesTitle(graph_, textOf(ChartText::SeriesTitle));
  } else {
    // Emptied if there is no second data axis, so that no text of an earlier type is left there.
    chartBridge::SetGraphY2AxisTitle(graph_, HasSecondDataAxis(type) ? textOf(ChartText::SeriesTitle) : "");
  }
}

// A title that differs from what the graph was given was typed by the user, and is no default one any more.
void DSChartInterface::readTitles(ChartStyleSettings& style) {
  const ChartTypeCode type = GraphLook(graph_).type();
  auto take = [&](ChartText which, const std::string& before, std::string found) {
    if (found != before) style.title(which) = {std::move(found), false};
  };
  auto takeFrom = [&](ChartText which, const auto& entry) {
    take(which, style.title(which).text, titleIn(graph_, entry));
  };
  // Has to be compared with what the graph was given, not with the style's text. If the graph got
  // "For USA" from the bound drawing, a comparison with the style's default would take that for
  // typed text and fix it for all groups.
  take(ChartText::Subtitle, editedSubtitle_ ? *editedSubtitle_ : makeSubtitle(style),
       titleIn(graph_, chartBridge::GetGraphSubTitle));
  takeFrom(ChartText::Title, chartBridge::GetGraphTitle);
  takeFrom(ChartText::Footnote, chartBridge::GetGraphFootNote);
  takeFrom(ChartText::GroupsTitle, chartBridge::GetGraphGroupsTitle);
  // The other titles stay as they are where the graph has no place for them.
  if (!IsPie(type)) takeFrom(ChartText::DataTitle, chartBridge::GetGraphY1AxisTitle);
  // Looks where setTitles has put the series' title: at the series axis in 3-D, at the second data
  // axis in a flat chart.
  if (IsThreeD(type))
    takeFrom(ChartText::SeriesTitle, chartBridge::GetGraphSeriesTitle);
  else if (HasSecondDataAxis(type))
    takeFrom(ChartText::SeriesTitle, chartBridge::GetGraphY2AxisTitle);
}

std::string DSChartInterface::makeSubtitle(const ChartStyleSettings& style) const {
  const ChartTitle& own = style.title(ChartText::Subtitle);
  // A subtitle that is no default one wins even if it is empty, so a user can do without the
  // group's name.
  return own.isDefault && bound_.groupTitle ? *bound_.groupTitle : own.text;
}

// ---- Fonts

void DSChartInterface::ApplyElementFonts(const ChartStyleSettings& style) {
  if (!graph_) return;
  const ChartTypeCode type = GraphLook(graph_).type();
  for (const ElementFont& row : kElementFonts)
    for (const ChartObject object : objectsOf(row, type))
      if (object != ChartObject()) SetElementFont(object, style.font(row.text));
}

void DSChartInterface::ReadElementFonts(ChartStyleSettings& style) {
  if (!graph_) return;
  const ChartTypeCode type = GraphLook(graph_).type();
  for (const ElementFont& row : kElementFonts)
    if (const ChartObject object = objectsOf(row, type)[0]; object != ChartObject())
      GetElementFont(object, style.font(row.text));
}

void DSChartInterface::SetElementFont(ChartObject object, const LOGFONT& font) {
  // Needs the vr:: in front, since the plain name would find this method and not the function
  // below.
  vr::SetElementFont(graph_, drawing_, object, font);
}
void DSChartInterface::GetElementFont(ChartObject object, LOGFONT& font) {
  vr::GetElementFont(graph_, drawing_, object, font);
}

void SetElementFont(ChartGraph* edited, ChartDrawing* drawing, ChartObject object, const LOGFONT& font) {
  if (!edited) return;
  const GraphLook graph(edited);
  ChartFont record;
  const std::string& name = font.faceName;
  // A name that would fill the whole face is cut too, which leaves room for a closing zero. The
  // cut is asked of characterStart, so that it does not fall within a character of several bytes.
  const size_t length =
      name.size() < sizeof record.face ? name.size() : characterStart(name, sizeof record.face - 1);
  std::copy_n(name.data(), length, record.face);
  record.pitchAndFamily = font.pitchAndFamily;
  record.charSet = font.charSet;
  graph.set(attribute::Font, record, {object});
  // Set in addition to the usual font, because GetElementFont prefers this one for such users as
  // soon as it has a name.
  if (isUserLanguageJapanese()) graph.set(attribute::JapaneseFont, record, {object});
  graph.set(attribute::FontStyle,
            int16_t((font.weight >= kBoldWeight ? kChartBold : 0) | (font.italic ? kChartItalic : 0) |
                    (font.underline ? kChartUnderline : 0) | (font.strikeOut ? kChartStrikeOut : 0)),
            {object});
  // From 96 to 720 units an inch: a height of -16 gives 16 * 720 / 96 = 120 tenths, or 12 points.
  // The sign is dropped here, and GetElementFont always answers a negative height.
  const double tenths = std::round(std::abs(double(font.height)) * kTenthsPerInch / kScreenUnitsPerInch);
  graph.set(attribute::FontSize, int32_t(std::lround(tenths * unitsPerTenth(edited, drawing))), {object});
}

void GetElementFont(ChartGraph* read, ChartDrawing* drawing, ChartObject object, LOGFONT& font) {
  const double units = read ? unitsPerTenth(read, drawing) : 0;
  // Without a graph or a scale the caller's font stays untouched, and the division by units below
  // is never one by 0.
  if (!units) return;
  const GraphLook graph(read);
  ChartFont record = graph.get(attribute::Font, {object});
  if (isUserLanguageJapanese())  // Graphs that were made elsewhere lack this one.
    if (const ChartFont japanese = graph.get(attribute::JapaneseFont, {object}); japanese.face[0])
      record = japanese;
  // The length is limited because a stored name may fill the face without a closing zero.
  font.faceName = repairText({record.face, strnlen(record.face, sizeof record.face)});
  font.pitchAndFamily = record.pitchAndFamily;
  font.charSet = record.charSet;
  const int16_t flags = graph.get(attribute::FontStyle, {object});
  // The graph knows bold only as a flag, so finer weights are lost: what was kBoldWeight or more
  // comes back as 700, all else as 400.
  font.weight = flags & kChartBold ? kBold : kNormal;
  font.italic = flags & kChartItalic;
  font.underline = flags & kChartUnderline;
  font.strikeOut = flags & kChartStrikeOut;
  // Rounding to whole tenths on both ways keeps heights stable. At 1 unit a tenth, -15 is 112.5
  // tenths and stored as 113; back, 113 * 96 / 720 is 15.07, which gives -15 again.
  const double tenths = std::round(std::abs(double(graph.get(attribute::FontSize, {object}))) / units);
  font.height = -int32_t(std::lround(tenths * kScreenUnitsPerInch / kTenthsPerInch));
}

}  // namespace vr
