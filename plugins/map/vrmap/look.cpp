/*
 * Turns a theme and its data into what is seen on the map: colours for regions, or bars, pies,
 * symbols or dots drawn over them, and the entries of the legend. lookOf picks the class by the
 * theme's kind. Its constructor goes through the rows and keeps what drawing and legend both need,
 * such as range bounds, the largest value or what a dot stands for. A look refers to its theme and
 * does not copy it, so the theme must outlive it, and a look made before the data changed may no
 * longer fit. Row and feature share one index throughout.
 */
#include "plugins/map/vrmap/look.h"

#include <charconv>
#include <cmath>
#include <numeric>
#include <random>

#include "platform/base/enum_size.h"
#include "platform/system/locale.h"
#include "plugins/map/vrmap/ranges.h"
#include "plugins/map/vrmap/symbols.h"

namespace vr::maps {
namespace {

constexpr double kPi = 3.14159265358979323846;
constexpr Line kRim{rgb(0xFF, 0xFF, 0xFF), 0.5};  // between what overlaps

using Row = BoundData::Row;

// Here field is a place in the theme's own list, not a column of the row. With fields {4, 2},
// field 1 reads column 2. A theme with fewer fields gives no value.
std::optional<double> valueOf(const Theme& theme, const Row& row, size_t field) {
  return theme.fields.size() > field ? row.values[theme.fields[field]] : std::nullopt;
}

// Visits the features with values, as (feature, row).
template <class Visit>
void eachRow(const Theme& theme, Visit visit) {
  for (size_t i = 0; i < theme.data->rows.size(); ++i)
    if (const Row& row = theme.data->rows[i]; !row.region.empty()) visit(i, row);
}

// Calls `draw` with the feature's place, if it lies in the window.
template <class Draw>
void drawAt(const Theme& theme, size_t feature, Draw draw) {
  const View& view = *theme.data->view;
  const PointF p = view.toPixels(theme.data->layer->geography->features[feature].middle);
  if (p.x >= 0 && p.x <= view.window.cx && p.y >= 0 && p.y <= view.window.cy) draw(p);
}

// How large a mark can be without hiding its neighbours too much: pixels. What counts is the distance from a
// feature to the next, where they stand close.
double roomForMark(const Theme& theme) {
  constexpr double kLeast = 42, kMost = 66, kOverlap = 1.4;
  constexpr size_t kSamples = 500;
  std::vector<PointF> places;
  eachRow(theme,
          [&](size_t i, const Row&) { places.push_back(theme.data->layer->geography->features[i].middle); });
  std::vector<double> distances;
  // At most 500 features are measured, but against all the others. For 10000 features that is 5
  // million distances instead of 100 million.
  for (size_t i = 0; i < std::min(places.size(), kSamples); ++i) {
    // The search starts from kMost pixels, turned into map units. A feature with no neighbour
    // nearer than that keeps this distance, and so does a lone one.
    double nearest = kMost / theme.data->view->pixelsAMetre();
    for (size_t j = 0; j < places.size(); ++j)
      if (j != i)
        nearest = std::min(nearest, std::hypot(places[j].x - places[i].x, places[j].y - places[i].y));
    distances.push_back(nearest);
  }
  if (distances.empty()) return kMost;
  // A quarter of the features stands closer than this.
  const auto crowded = distances.begin() + ptrdiff_t(distances.size() / 4);
  // Puts the value that sorting would put at this place there, without sorting the rest. Of 8
  // distances it is the third smallest. If that is 40 pixels, marks get 40 * 1.4 = 56, while 20
  // pixels would give 28, which is raised to 42.
  std::nth_element(distances.begin(), crowded, distances.end());
  return std::clamp(*crowded * theme.data->view->pixelsAMetre() * kOverlap, kLeast, kMost);
}

LegendEntry swatch(Color colour, std::string text) {
  constexpr Size kSize{22, 14};
  const auto draw = [=](Canvas& canvas, PointF middle) {
    Path box;
    box.addRect({middle.x - kSize.cx / 2.0, middle.y - kSize.cy / 2.0, middle.x + kSize.cx / 2.0,
                 middle.y + kSize.cy / 2.0});
    canvas.draw(box, colour, {rgb(0x80, 0x80, 0x80), 0.5});
  };
  return {kSize, draw, std::move(text)};
}

// Bars and pies explain the colours of their fields.
std::vector<LegendEntry> fieldLegend(const Theme& theme) {
  std::vector<LegendEntry> entries;
  for (size_t i = 0; i < theme.fields.size(); ++i)
    entries.push_back(swatch(colourOfField(i), theme.data->fields[theme.fields[i]]));
  return entries;
}

// ---- Ranges

Color between(Color first, Color last, double part) {
  // Going from 200 to 100 with a part of 0.25 gives 175. The part must lie between 0 and 1, or the
  // result may not fit into a byte.
  const auto mix = [&](uint8_t a, uint8_t b) {
    return uint8_t(std::lround(std::lerp(double(a), double(b), part)));
  };
  return rgb(mix(redOf(first), redOf(last)), mix(greenOf(first), greenOf(last)),
             mix(blueOf(first), blueOf(last)));
}

class RangesLook : public Look {
 public:
  explicit RangesLook(const Theme& theme)
      : theme_(theme),
        bounds_(allValues(theme), theme.properties.rangeMethod, theme.properties.ranges.items.size()) {
    // After this there can be fewer ranges than styles, so the code below goes by bounds_.count()
    // and not by the number of styles.
    if (!theme.properties.keepsEmptyRanges) bounds_.dropEmpty();
  }
  bool uses(Color colour) const override {
    constexpr int kAlike = 24;
    const auto isAlike = [](uint8_t a, uint8_t b) {
      return std::abs(a - b) < kAlike;
    };
    // Colours are alike if red, green and blue each differ by less than 24: 100 and 123 are alike,
    // 100 and 124 are not.
    for (size_t i = 0; i < bounds_.count(); ++i) {
      const Color range = colourOfRange(i);
      if (isAlike(redOf(range), redOf(colour)) && isAlike(greenOf(range), greenOf(colour)) &&
          isAlike(blueOf(range), blueOf(colour)))
        return true;
    }
    return false;
  }
  std::optional<Color> colourOf(size_t feature) const override {
    if (feature >= theme_.data->rows.size()) return {};  // The client has added it since.
    const std::optional<double> value = valueOf(theme_, theme_.data->rows[feature], 0);
    return value ? std::optional(colourOfRange(bounds_.rangeOf(*value))) : std::nullopt;
  }
  std::vector<LegendEntry> legend() const override {
    std::vector<LegendEntry> entries;
    // The test comes before the decrement, so an unsigned i runs 2, 1, 0 for three ranges and
    // stops without wrapping round. With no ranges, the loop is not entered.
    for (size_t i = bounds_.count(); i-- > 0;) {  // the highest one first
      const size_t regions = bounds_.valuesIn(i);
      const bool hasWidth = bounds_.low(i) < bounds_.high(i);
      // An empty range is listed if the legend asks for it, but not when its low and high ends are
      // the same.
      if (!regions && !(hasWidth && theme_.legend.showsEmptyRanges)) continue;
      std::string text = numberText(bounds_.low(i));
      if (hasWidth) text += " – " + numberText(bounds_.high(i));
      if (!theme_.legend.isCompact) text += "  (" + std::to_string(regions) + ")";
      entries.push_back(swatch(colourOfRange(i), std::move(text)));
    }
    return entries;
  }

 private:
  static std::vector<double> allValues(const Theme& theme) {
    std::vector<double> values;
    eachRow(theme, [&](size_t, const Row& row) {
      if (const auto value = valueOf(theme, row, 0)) values.push_back(*value);
    });
    return values;
  }
  Color colourOfRange(size_t range) const {
    const auto& styles = theme_.properties.ranges.items;
    // Five ranges get the parts 0, 0.25, 0.5, 0.75 and 1 between the first and the last style's
    // colour. The styles in between are not read. A single range takes the last colour, which also
    // avoids a division by zero. There must be at least one style.
    const double part = bounds_.count() > 1 ? double(range) / double(bounds_.count() - 1) : 1;
    return between(styles.front()->style.regionColour, styles.back()->style.regionColour, part);
  }
  const Theme& theme_;
  RangeBounds bounds_;
};

// ---- Bars

class BarsLook : public Look {
 public:
  explicit BarsLook(const Theme& theme) : theme_(theme) {
    // One maximum for all fields and features, so that bars can be compared across the map. The
    // sign is dropped, as bars can go down too.
    eachRow(theme, [&](size_t, const Row& row) {
      for (size_t field : theme.fields)
        longest_ = std::max(longest_, std::abs(row.values[field].value_or(0)));
    });
  }
  void drawOver(Canvas& canvas) const override {
    constexpr double kSlenderness = 0.7, kFilled = 0.9;  // of a bar's share of the width
    // Without fields, or with nothing but zeros, there is nothing to draw, and the divisions by
    // longest_ and by the number of fields below would fail.
    if (!longest_) return;
    const double room = roomForMark(theme_) / mapControl::kChartSize;
    const double height = theme_.properties.height * room,
                 width = theme_.properties.width * room * kSlenderness;
    const double each = width / double(theme_.fields.size());
    eachRow(theme_, [&](size_t feature, const Row& row) {
      drawAt(theme_, feature, [&](PointF base) {
        const double left = base.x - width / 2;
        for (size_t i = 0; i < theme_.fields.size(); ++i) {
          // Pixels grow downwards, so a positive value ends above the base. With a height of 60
          // and a longest value of 200, 100 reaches 30 pixels up and -50 reaches 15 down. The box
          // then needs min and max to keep its top above its bottom.
          const double end = base.y - height * valueOf(theme_, row, i).value_or(0) / longest_;
          Path bar;
          bar.addRect({left + each * double(i), std::min(end, base.y), left + each * (double(i) + kFilled),
                       std::max(end, base.y)});
          canvas.draw(bar, colourOfField(i));
        }
        Path ground;
        ground.moveTo({left, base.y});
        ground.lineTo({left + width, base.y});
        canvas.draw(ground, std::nullopt, {rgb(0x50, 0x50, 0x50), 0.5});
      });
    });
  }
  std::vector<LegendEntry> legend() const override { return fieldLegend(theme_); }

 private:
  const Theme& theme_;
  double longest_ = 0;
};

// ---- Pies

class PiesLook : public Look {
 public:
  explicit PiesLook(const Theme& theme) : theme_(theme) {
    eachRow(theme, [&](size_t feature, const Row& row) {
      double total = 0;
      for (size_t field : theme.fields) total += part(row.values[field]);
      // Pies with nothing to show are left out here, so drawPie can divide by the total. Negative
      // values count as zero, in the total as in the slices.
      if (total > 0) pies_.push_back({feature, total});
    });
    // Small ones lie on top.
    std::stable_sort(pies_.begin(), pies_.end(),
                     [](const Pie& a, const Pie& b) { return a.total > b.total; });
  }
  void drawOver(Canvas& canvas) const override {
    constexpr double kLeastRadius = 3;
    const double most = roomForMark(theme_) * theme_.properties.height / mapControl::kChartSize / 2;
    for (const Pie& pie : pies_) {
      // The root makes the area follow the total: a quarter of the largest total gets half its
      // radius. The sorting has put the largest in front.
      const double share = theme_.properties.isGraduated ? std::sqrt(pie.total / pies_.front().total) : 1;
      const double radius = std::max(most * share, kLeastRadius);
      drawAt(theme_, pie.feature, [&](PointF middle) { drawPie(canvas, pie, middle, radius); });
    }
  }
  std::vector<LegendEntry> legend() const override { return fieldLegend(theme_); }

 private:
  struct Pie {
    size_t feature;
    double total;
  };
  static double part(std::optional<double> value) { return std::max(value.value_or(0), 0.0); }
  void drawPie(Canvas& canvas, const Pie& pie, PointF middle, double radius) const {
    const RectF box{middle.x - radius, middle.y - radius, middle.x + radius, middle.y + radius};
    double start = kPi / 2;  // from the top, clockwise
    for (size_t i = 0; i < theme_.fields.size(); ++i) {
      const double value = part(theme_.data->rows[pie.feature].values[theme_.fields[i]]);
      if (value <= 0) continue;
      // Negative is clockwise. A quarter of the total sweeps -kPi / 2, so the next slice starts at
      // angle 0.
      const double sweep = -2 * kPi * value / pie.total;
      Path slice;
      // If one field makes up the whole total, its slice would be a full turn with a line from the
      // middle to the rim, so a plain ellipse is drawn instead.
      if (value < pie.total) {
        slice.moveTo(middle);
        slice.addArc(box, start, sweep);
        slice.close();
      } else {
        slice.addEllipse(box);
      }
      canvas.draw(slice, colourOfField(i), kRim);
      start += sweep;
    }
  }
  const Theme& theme_;
  std::vector<Pie> pies_;
};

// ---- Symbols

class SymbolsLook : public Look {
 public:
  explicit SymbolsLook(const Theme& theme) : theme_(theme) {
    eachRow(theme, [&](size_t feature, const Row& row) {
      // Zero and missing values get no symbol. So the sizes kept are above zero, and shareOf can
      // divide by the first.
      if (const auto value = valueOf(theme, row, 0); value && *value)
        symbols_.push_back({feature, std::abs(*value), *value < 0});
    });
    std::stable_sort(symbols_.begin(), symbols_.end(),
                     [](const auto& a, const auto& b) { return a.size > b.size; });
  }
  void drawOver(Canvas& canvas) const override {
    // Worked out once before the loop, since roomForMark compares many pairs of features.
    const double largest = largestSymbol();
    for (const Symbol& symbol : symbols_)
      drawAt(theme_, symbol.feature, [&](PointF middle) {
        drawSymbol(canvas, styleOf(symbol.isNegative), middle, largest * shareOf(symbol.size));
      });
  }
  // Three sizes: round numbers near the largest value, its half and its tenth. If there are values of the
  // other sign, they have one.
  std::vector<LegendEntry> legend() const override {
    std::vector<LegendEntry> entries;
    if (symbols_.empty()) return entries;
    for (double part : {1.0, 0.5, 0.1}) entries.push_back(entryFor(symbols_.front(), part));
    // The symbols are sorted by size, so the first one found is also the largest of the other
    // sign.
    const auto other = std::find_if(symbols_.begin(), symbols_.end(), [&](const Symbol& symbol) {
      return symbol.isNegative != symbols_.front().isNegative;
    });
    if (other != symbols_.end()) entries.push_back(entryFor(*other, 1));
    return entries;
  }

 private:
  struct Symbol {
    size_t feature;
    double size;
    bool isNegative;
  };
  // Below zero, only the rim has the colour.
  Style styleOf(bool isNegative) const {
    Style style = theme_.properties.symbolStyle;
    if (!isNegative) return style;
    std::swap(style.symbolColour, style.symbolBackColour);
    style.hasSymbolHalo = true;
    return style;
  }
  LegendEntry entryFor(const Symbol& symbol, double part) const {
    const double most = symbol.size * part, value = shortestNumber(most / 2, most, most);
    // The size comes from the rounded value and not from most, so that the mark fits the number
    // printed beside it.
    const double size = largestSymbol() * legendScale(theme_) * shareOf(value);
    const auto draw = [=, style = styleOf(symbol.isNegative)](Canvas& canvas, PointF middle) {
      drawSymbol(canvas, style, middle, size);
    };
    const auto room = int32_t(std::ceil(size));
    return {{room, room}, draw, numberText(symbol.isNegative ? -value : value)};
  }
  // A new style's symbol takes the room that there is.
  double largestSymbol() const {
    constexpr double kUsualPoints = 18, kMostPoints = 180;
    // The font gives its size in ten-thousandths of a point: 180000 is 18 points, which fills the
    // room exactly, and 36 points take twice as much. The limits keep the factor between 1/18 and
    // 10.
    const double points = double(theme_.properties.symbolStyle.symbolFont.describe().size.value) / 10000;
    return roomForMark(theme_) * std::clamp(points, 1.0, kMostPoints) / kUsualPoints;
  }
  // Needs at least one symbol. The root makes areas comparable: 25 beside a largest value of 100
  // gets half the width.
  double shareOf(double value) const { return std::sqrt(value / symbols_.front().size); }
  const Theme& theme_;
  std::vector<Symbol> symbols_;
};

// ---- Dot density

class DotsLook : public Look {
 public:
  explicit DotsLook(const Theme& theme) : theme_(theme) {
    double total = 0;
    eachRow(theme, [&](size_t, const Row& row) {
      for (size_t field : theme.fields) total += std::max(row.values[field].value_or(0), 0.0);
    });
    constexpr double kDots = 1500;
    // Aims at 1500 dots or somewhat more: for a total of 3000000, the limits passed are 1000 and
    // 2000 for each dot. Without positive values the unit stays 0, and the loops below test for
    // that, as taking away 0 would never end.
    if (total > 0) unit_ = shortestNumber(total / kDots / 2, total / kDots, total / kDots);
    radius_ = theme.properties.dotSize == mapControl::SmallDots ? 1 : 1.75;
  }
  void drawOver(Canvas& canvas) const override {
    // Dots are gathered in one path for each field, so a field is drawn in one go, and later
    // fields lie over earlier ones.
    std::vector<Path> dots(theme_.fields.size());
    eachRow(theme_, [&](size_t feature, const Row& row) {
      const Shape& shape = theme_.data->layer->geography->features[feature].shape;
      // The 1 is added because this generator treats a seed of 0 like 1, which would give the
      // first two features the same sequence.
      std::minstd_rand random(uint32_t(feature + 1));  // The same region always looks the same.
      // Rounds to the nearest number of dots. With a unit of 100, 260 gives three dots (260, 160,
      // 60) and 249 gives two, as the last 49 is below half.
      for (size_t i = 0; i < dots.size(); ++i)
        for (double rest = row.values[theme_.fields[i]].value_or(0); unit_ && rest >= unit_ / 2;
             rest -= unit_)
          addDot(dots[i], theme_.data->view->toPixels(placeIn(shape, random)), radius_);
    });
    for (size_t i = 0; i < dots.size(); ++i) canvas.draw(dots[i], colourOfDots(i));
  }
  std::vector<LegendEntry> legend() const override {
    std::vector<LegendEntry> entries;
    for (size_t i = 0; unit_ && i < theme_.fields.size(); ++i) {
      // Holds this, as it reads radius_ when it is called, so the entries must not be used once
      // the look is gone.
      const auto draw = [=, this](Canvas& canvas, PointF middle) {
        Path dot;
        addDot(dot, middle, radius_);
        canvas.draw(dot, colourOfDots(i));
      };
      std::string text = "= " + numberText(unit_);
      if (theme_.fields.size() > 1) text += " " + theme_.data->fields[theme_.fields[i]];
      entries.push_back({{8, 8}, draw, std::move(text)});
    }
    return entries;
  }

 private:
  static Color colourOfDots(size_t field) { return colourOfField(field); }
  static void addDot(Path& dots, PointF middle, double radius) {
    dots.addEllipse({middle.x - radius, middle.y - radius, middle.x + radius, middle.y + radius});
  }
  static PointF placeIn(const Shape& shape, std::minstd_rand& random) {
    const auto part = [&] {
      return double(random()) / double(std::minstd_rand::max());
    };
    // Tries random places in the bounding box until one lies inside the shape. A very thin shape
    // may use up its 1000 tries, and then the dot goes to the middle, as it does at once for a
    // shape that is no area.
    for (int tries = 0; tries < 1000 && shape.isArea(); ++tries) {
      const PointF place{shape.bounds.left + shape.bounds.width() * part(),
                         shape.bounds.top + shape.bounds.height() * part()};
      if (shape.contains(place)) return place;
    }
    return shape.middle();
  }
  const Theme& theme_;
  double unit_ = 0, radius_;
};

template <class Kind>
std::unique_ptr<Look> make(const Theme& theme) {
  return std::make_unique<Kind>(theme);
}
constexpr std::unique_ptr<Look> (*kLooks[])(const Theme&) = {  // in the order of ThemeKind
    make<RangesLook>, make<BarsLook>, make<PiesLook>, make<SymbolsLook>, make<DotsLook>};
// Checks the number of entries but not their order. A new kind needs its entry at the same place
// as in the enum.
static_assert(std::size(kLooks) == enumSize<mapControl::ThemeKind>());

}  // namespace

std::unique_ptr<Look> lookOf(const Theme& theme) {
  // The kind is used as an index without a check, so it must be a valid ThemeKind.
  return kLooks[theme.kind](theme);
}

double legendScale(const Theme& theme) {
  // Fits map sizes to the legend: a view three times as wide as the legend gives 1, and one six
  // times as wide gives 0.5. The view's width must not be zero.
  return kLegendWidth * 3.0 / theme.data->view->seen.cx;
}

Color colourOfField(size_t field) {
  constexpr Color kColours[] = {rgb(0x3B, 0x6F, 0xB6), rgb(0xE0, 0x8A, 0x3C), rgb(0x5A, 0xA4, 0x69),
                                rgb(0xC4, 0x4E, 0x52), rgb(0x8A, 0x6B, 0xB1), rgb(0x8C, 0x6D, 0x57),
                                rgb(0xD9, 0x8C, 0xB3), rgb(0x7F, 0x7F, 0x7F), rgb(0xB8, 0xA9, 0x3A),
                                rgb(0x46, 0xA5, 0xB5), rgb(0x1F, 0x3F, 0x6E), rgb(0x9B, 0xC0, 0x5C)};
  // After twelve fields the colours start again, so field 12 looks like field 0.
  return kColours[field % std::size(kColours)];
}

std::string numberText(double value) {
  char digits[64];
  const auto format = std::abs(value) < 1e15 && (value == 0 || std::abs(value) >= 1e-9)
                          ? std::chars_format::fixed
                          : std::chars_format::scientific;
  // Gives the shortest digits that read back as the same number. Very large and very small values
  // are written with an exponent, which keeps the text well within the buffer. The sign is left
  // for the end, so that it is not counted when digits are grouped.
  std::string text(digits, std::to_chars(digits, std::end(digits), std::abs(value), format).ptr);
  const auto setting = [](uint32_t item) {
    return GetLocaleInfo(LOCALE_USER_DEFAULT, item).value_or("");
  };
  // Where the whole digits end. It must be found before the point is replaced, as the user's own
  // sign for it may be another.
  const size_t point = std::min(text.find('.'), text.find('e'));
  if (text.find('.') != std::string::npos) text.replace(text.find('.'), 1, setting(LOCALE_SDECIMAL));
  // Goes from right to left, so that places still to come do not shift: 1234567.5 becomes
  // 1234,567.5 and then 1,234,567.5, if the separator is a comma.
  if (format == std::chars_format::fixed)
    for (size_t end = std::min(point, text.size()); end > 3; end -= 3)
      text.insert(end - 3, setting(LOCALE_STHOUSAND));
  return value < 0 ? setting(LOCALE_SNEGATIVESIGN) + text : text;
}

}  // namespace vr::maps
