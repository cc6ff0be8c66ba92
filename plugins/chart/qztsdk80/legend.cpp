/*
 * Collects the legend's texts, cuts a box for them off the chart's area and draws a key and a text
 * for each place in it. The constructor fills entries_ and measures the widest text, takeRoom uses
 * arrange to settle columns_, rows_, textWidth_ and box_, and draw only reads them. So takeRoom
 * has to run before draw: until it finds room, columns_ and rows_ are 0 and draw paints nothing.
 */
#include "plugins/chart/qztsdk80/legend.h"

#include <algorithm>
#include <cmath>

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

constexpr double kWidestPart = .38, kHighestPart = .3;  // of the chart: beside and below the plot
constexpr double kWidestOfSlices = .5;                  // the same for a pie that would lack its legend
// Points.
constexpr double kKeyGap = 4, kColumnGap = 10, kPlotGap = 8, kLeastText = 28;
constexpr double kPitch = 1.25;                      // line heights
constexpr double kLineKey = 2.5, kDashedKey = 3.25;  // sizes of other keys
constexpr double kDashGap = .2;                      // of half a key

}  // namespace

// Each size is derived from the one before it, font_ to lineHeight_ to keySize_ to keyWidth_, and
// members are initialised in the order the class declares them, so that order must stay. The type
// is kept by reference and has to outlive the legend.
Legend::Legend(const Plot& plot, const ChartType& type)
    : type_(type),
      font_(plot.font(ChartObject::LegendText)),
      place_(plot.graph.get(attribute::LegendPlace)),
      listsSeries_(type.legendListsSeries(plot.graph)),
      isOfSlices_(plot.graph.get(attribute::Type).kind == ChartKind::Pie),
      lineHeight_(measure("0", font_).height()),
      keySize_(lineHeight_ * .7),
      keyWidth_(keySize_ * (type.legendKey() != LegendKey::Line        ? 1
                            : plot.graph.get(attribute::BlackAndWhite) ? kDashedKey
                                                                       : kLineKey)) {
  if (!plot.graph.get(attribute::ShowLegend)) return;
  std::vector<LabelText> texts = type.legendTexts(plot.graph, plot.data);
  for (size_t i = 0; i < texts.size(); ++i) {
    if (texts[i].empty()) continue;
    // The number is the index before empty texts were skipped, so keys and elements still point to
    // the right series or group.
    entries_.push_back({int(i), std::move(texts[i])});
  }
  measureTexts();
  if (textWidth_ <= measure(" ", font_).width) entries_.clear();  // All texts are blank.
}

void Legend::measureTexts() {
  textWidth_ = 0;
  for (const Entry& entry : entries_)
    textWidth_ = std::max(textWidth_, measure(entry.text.text(), font_).width);
}

double Legend::entryWidth() const {
  return keyWidth_ + kKeyGap + textWidth_;
}

// Sets columns_ and rows_, or answers 0 and leaves both as they were when not even one row or
// column fits. Beside the plot, 12 entries with room for 5 rows need (12 + 4) / 5 = 3 columns, and
// then (12 + 2) / 3 = 4 rows. If only 2 columns fit, 6 rows would be needed but 5 remain, so 10
// places serve 12 entries.
double Legend::arrange(double width, double height, bool isBeside) {
  // A column may shrink until its text has 28 points, or less if the widest text is narrower than
  // that.
  const double least = keyWidth_ + kKeyGap + std::min(kLeastText, textWidth_);
  const size_t mostRows = size_t(std::max(height, 0.) / (lineHeight_ * kPitch)), count = entries_.size();
  const size_t mostColumns = size_t((width + kColumnGap) / (least + kColumnGap));
  if (!mostRows || !mostColumns) return 0;
  // Beside the plot columns are filled first, below it rows.
  columns_ = isBeside ? (count + mostRows - 1) / mostRows
                      : std::max<size_t>(size_t((width + kColumnGap) / (entryWidth() + kColumnGap)),
                                         (count + mostRows - 1) / mostRows);
  // Needs at least one entry, or the upper bound would lie below the lower one. takeRoom returns
  // early for an empty legend.
  columns_ = std::clamp<size_t>(columns_, 1, std::min(mostColumns, count));
  rows_ = std::min((count + columns_ - 1) / columns_, mostRows);
  // n columns have n - 1 gaps, so one gap is added before the division: a width of 190 in 2
  // columns gives 200 / 2 - 10 = 90 for each, less the key and its gap.
  return (width + kColumnGap) / double(columns_) - kColumnGap - keyWidth_ - kKeyGap;
}

void Legend::takeRoom(RectF& area) {
  if (entries_.empty()) return;
  const bool isBeside = place_ != kLegendBottom && place_ != kLegendTop;
  const double width = isBeside ? area.width() * kWidestPart - kPlotGap : area.width(),
               height = isBeside ? area.height() : area.height() * kHighestPart - kPlotGap;
  double widest = arrange(width, height, isBeside);
  // An entry without a name keeps its number, as it would have no text otherwise. The texts are
  // then measured again, since narrower ones may allow other columns.
  if (textWidth_ > widest) {  // The names say which is which, so numbers go first.
    for (Entry& entry : entries_)
      if (!entry.text.name.empty()) entry.text.number.clear();
    measureTexts();
    widest = arrange(width, height, isBeside);
  }
  // Nothing else names the slices of a pie.
  if (!columns_ && isBeside && isOfSlices_)
    widest = arrange(area.width() * kWidestOfSlices - kPlotGap, height, isBeside);
  // The area is still untouched here, so the plot keeps all of it.
  if (!columns_) return;
  // From here on entryWidth() is the final width of a column. draw shortens longer texts to
  // textWidth_.
  textWidth_ = std::min(textWidth_, widest);

  const double usedWidth = double(columns_) * (entryWidth() + kColumnGap) - kColumnGap,
               usedHeight = double(rows_) * lineHeight_ * kPitch;
  // The box starts as the whole area and is moved to its place below. Only its left and top are
  // used for drawing.
  box_ = area;
  if (isBeside) {
    box_.top += (area.height() - usedHeight) / 2;
    if (place_ == kLegendLeft) {
      area.left += usedWidth + kPlotGap;
    } else {
      area.right -= usedWidth + kPlotGap;
      box_.left = area.right + kPlotGap;
    }
  } else {
    box_.left += (area.width() - usedWidth) / 2;
    if (place_ == kLegendTop) {
      area.top += usedHeight + kPlotGap;
    } else {
      area.bottom -= usedHeight + kPlotGap;
      box_.top = area.bottom + kPlotGap;
    }
  }
}

// `middle` is the centre of the key, whose room is keyWidth_ wide. Boxes and markers are only
// keySize_ wide and stand in the middle of it.
void Legend::drawKey(Plot& plot, int entry, PointF middle) const {
  const ChartElement element{ChartObject::LegendKey, listsSeries_ ? int16_t(entry) : kNoChartElement,
                             listsSeries_ ? kNoChartElement : int16_t(entry)};
  const Look look = listsSeries_ ? plot.lookOf(entry) : plot.lookOf(0, entry);
  const double half = keySize_ / 2;
  const RectF box{middle.x - half, middle.y - half, middle.x + half, middle.y + half};
  if (type_.legendKey() == LegendKey::Own) return type_.drawOwnKey(plot, element, box);
  if (type_.legendKey() == LegendKey::Line) {
    const PointF end{keyWidth_ / 2, 0};
    Path line = linePath({middle - end, middle + end});
    // A dash is about as long as the key, so two short ones stand for it.
    if (look.line.dash == PenStyle::Dash) {
      // With a key 20 wide, `end` is 10 and the gap reaches 2 to either side of the middle, which
      // leaves two dashes of 8.
      line = linePath({middle - end, middle - end * kDashGap});
      line.moveTo(middle + end * kDashGap);
      line.lineTo(middle + end);
    }
    plot.addLine(element, std::move(line), look.line);
  }
  // A key of the Line kind gets here too, after its line, so that the marker lies on top of it.
  if (type_.legendKey() == LegendKey::Box)
    plot.addArea(element, rectPath(box), look.area);
  else
    plot.addMarker(element, middle, look,
                   std::min(keySize_, plot.graph.get(attribute::LegendMarkerSize) / 100.));
}

void Legend::draw(Plot& plot) const {
  const size_t room = columns_ * rows_;
  const bool isBeside = place_ != kLegendBottom && place_ != kLegendTop;
  for (size_t i = 0; i < std::min(room, entries_.size()); ++i) {
    // With 4 rows beside the plot, entry 6 stands in column 1, row 2. With 3 columns below it, the
    // same entry stands in column 0, row 2.
    const size_t column = isBeside ? i / rows_ : i % columns_, row = isBeside ? i % rows_ : i / columns_;
    const double x = box_.left + double(column) * (entryWidth() + kColumnGap),
                 y = box_.top + (double(row) + .5) * lineHeight_ * kPitch;
    const int number = entries_[i].number;
    const ChartElement element{ChartObject::LegendText, listsSeries_ ? int16_t(number) : kNoChartElement,
                               listsSeries_ ? kNoChartElement : int16_t(number)};
    // The last place goes to the ellipsis when entries are left over: with 10 places for 12
    // entries, nine are shown. The ellipsis has no key, and its element names no series or group.
    const bool standsForRest = i + 1 == room && entries_.size() > room;
    if (!standsForRest) drawKey(plot, number, {x + keyWidth_ / 2, y});
    Text text = textOf(standsForRest ? "…" : shorten(entries_[i].text, font_, textWidth_, plot.data), font_);
    // Centres the text on the key: with an ascent of 9 and a descent of 3 the baseline lies 3
    // below y, and the text reaches 6 to either side.
    text.at = {x + keyWidth_ + kKeyGap, y + (text.ascent - text.descent) / 2};
    plot.addText(standsForRest ? ChartElement{ChartObject::LegendText} : element, std::move(text));
  }
}

}  // namespace vr::chartEngine
