// How the style of a map looks in the control: its theme and its legend.
#include "charts/maps/map_calls.h"
#include "charts/maps/map_renderer.h"
#include "platform/draw/dc.h"

namespace vr::mapDrawing {
namespace {

// The type is read from storage as a plain word, so it may be none of these; such a style is shown
// as ranges.
ThemeKind themeKindOf(MapType type) {
  switch (type) {
    case MapType::Ranges: return Ranges;
    case MapType::DotDensity: return DotDensity;
    case MapType::Symbols: return Symbols;
    case MapType::Pies: return Pies;
    case MapType::Bars: return Bars;
  }
  return Ranges;
}

// Default and values outside the enum both end as AnyMethod.
RangeMethod rangeMethodOf(MapRangeMethod method) {
  switch (method) {
    case MapRangeMethod::EqualCount: return EqualCount;
    case MapRangeMethod::EqualWidth: return EqualWidth;
    case MapRangeMethod::NaturalBreaks: return NaturalBreaks;
    case MapRangeMethod::StandardDeviation: return StandardDeviation;
    case MapRangeMethod::Default: break;
  }
  return AnyMethod;
}

double factorOf(MapChartSize size) {
  return size == MapChartSize::Half ? 0.5 : size == MapChartSize::Double ? 2 : 1;
}
double chartFactorOf(const MapStyleSettings& style, ThemeKind kind) {
  return factorOf(kind == Bars ? style.barSize : style.pieSize);
}

// Asks the control and not the style, because BuildTheme may have put another kind in place of the
// style's.
ThemeKind kindOf(const MapObject<Theme>& theme) {
  return ThemeKind(int32_t(theme.number(Theme::Kind)));
}

void applyRanges(const MapObject<Theme>& theme, const MapStyleSettings::Ranges& ranges) {
  const auto properties = theme.object<ThemeProperties>(Theme::Properties);
  // A stored count of 0 becomes 1, and one above kMostRanges is cut to it.
  const auto count = int16_t(std::clamp<uint16_t>(ranges.count, 1, kMostRanges));
  properties.put(ThemeProperties::RangeCount, count);
  properties.put(ThemeProperties::KeepsEmptyRanges, ranges.showEmpty);
  theme.object<Legend>(Theme::Legend).put(Legend::ShowsEmptyRanges, ranges.showEmpty);
  properties.put(ThemeProperties::SpreadBy, kSpreadByColour);
  // Fetched after the count is set, so that front and back are the outermost of the ranges wanted.
  // If there is only one range, both are the same and it keeps the last colour.
  const auto list = itemsOf<Range>(properties.object<Items>(ThemeProperties::RangeList));
  list.front().object<Style>(Range::Style).put(Style::RegionColour, int32_t(ranges.first));
  list.back().object<Style>(Range::Style).put(Style::RegionColour, int32_t(ranges.last));
  properties.put(ThemeProperties::RangeMethod, rangeMethodOf(ranges.method));
}

void ApplySymbolStyle(const MapObject<Style>& to, const RDMapSymbolStyle& symbols) {
  to.put(Style::SymbolKind, symbols.kind);
  to.put(Style::PictureFile, symbols.pictureFile);
  to.put(Style::IsPictureTransparent, symbols.isPictureTransparent);
  to.put(Style::PictureSize, symbols.pictureSize);
  to.put(Style::HasPictureColour, symbols.hasPictureColour);
  to.put(Style::SymbolCharacter, symbols.character);
  to.put(Style::SymbolBackColour, int32_t(symbols.backColour));
  to.put(Style::SymbolColour, int32_t(symbols.colour));
  to.put(Style::HasSymbolBackground, symbols.hasBackground);
  to.put(Style::HasSymbolHalo, symbols.hasHalo);
  to.put(Style::SymbolRotation, symbols.rotation);
  to.put(Style::HasSymbolShadow, symbols.hasShadow);
  const RDMapFont& font = symbols.font;
  // The font size is already in the ten-thousandths of a point that a COM font takes, so 180000
  // passes unchanged as 18 points.
  to.put(Style::SymbolFont, OleCreateFontIndirect({.name = font.faceName,
                                                   .size = {font.size},
                                                   .weight = font.weight,
                                                   .charset = font.charSet,
                                                   .italic = font.italic,
                                                   .underline = font.underline,
                                                   .strikethrough = font.strikethrough})
                                .as<IDispatch>()
                                .get());
}

// Multiplies the length that the control has now, so scaling the same theme twice would add up;
// BuildTheme applies it to a theme just made. A factor of 0 or less leaves the length alone, and
// 25 counts as 20.
void scale(const MapObject<ThemeProperties>& properties, ThemeProperties length, double factor) {
  constexpr double kMost = 20;
  if (factor > 0) properties.put(length, properties.number(length) * std::min(factor, kMost));
}

}  // namespace

// Needs dataset_ and themeLayer_ to be set. Replaces the themes of the dataset with a single one,
// made from the value fields.
void DSMapControlBase::BuildTheme() {
  const auto fields = createMapObject<FieldList>(kFieldList);
  // The values follow the region field, so this last number allows at most kMostValues of them.
  const int32_t last = std::min(int32_t(dataset_.number(Dataset::FieldCount)), kMostValues + kRegionField);
  for (int32_t field = kRegionField + 1; field <= last; ++field)
    fields.call(FieldList::Add, {field, "", int16_t(Single), Variant::missing()});

  ThemeKind kind = themeKindOf(style().type);
  // Groups of one kind have a single value each, for which there are no charts.
  if ((kind == Pies || kind == Bars) && data().GetKind() == ValueGridKind::Group &&
      data().GetConditionCount() == 1)
    kind = Ranges;
  // Symbols stand in place of the points, and so the points themselves are hidden.
  if (int32_t(themeLayer_.number(Layer::Kind)) == Points) {
    kind = Symbols;
    themeLayer_.put(Layer::HasLabels, false);
    themeLayer_.put(Layer::IsVisible, false);
  }
  const auto themes = dataset_.object<Themes>(Dataset::Themes);
  themes.call(Themes::RemoveAll);
  // theme_ must be set before ApplyThemeStyle, which reads the kind and the properties from it.
  theme_ = themes.object<Theme>(Themes::Add, {int32_t(kind), fields, Variant::missing(), Variant::missing()});
  ApplyThemeStyle();
}

// Ranges, symbols and dots are finished within the switch. Bars and pies leave it with `break` to
// have their height scaled below; only bars have a width to scale as well.
void DSMapControlBase::ApplyThemeStyle() {
  const auto properties = theme_.object<ThemeProperties>(Theme::Properties);
  const ThemeKind kind = kindOf(theme_);
  switch (kind) {
    case Ranges: return applyRanges(theme_, style().ranges);
    case Symbols:
      return ApplySymbolStyle(properties.object<Style>(ThemeProperties::SymbolStyle), style().symbols);
    case DotDensity:
      return properties.put(ThemeProperties::DotSize, style().smallDots ? SmallDots : LargeDots);
    case Bars: scale(properties, ThemeProperties::Width, instance_->chartWidth); break;
    case Pies: properties.put(ThemeProperties::IsGraduated, style().graduatedPies); break;
  }
  // The drawing's own factor and the style's are multiplied: a chartHeight of 1.5 with the size
  // Double asks for 3 times the height.
  scale(properties, ThemeProperties::Height, instance_->chartHeight * chartFactorOf(style(), kind));
}

// How large charts are apart from what the style says, to be so again when the map is drawn anew.
void DSMapControlBase::measureCharts() {
  const ThemeKind kind = kindOf(theme_);
  if (kind != Bars && kind != Pies) return;
  const auto properties = theme_.object<ThemeProperties>(Theme::Properties);
  // The reverse of the scaling in ApplyThemeStyle. With the size Double, a height of 3 times
  // kChartSize is kept as 1.5, so the style's factor is not counted twice next time. The width
  // never had that factor, so it is divided by kChartSize alone.
  instance_->chartHeight =
      properties.number(ThemeProperties::Height) / (chartFactorOf(style(), kind) * kChartSize);
  if (kind == Bars) instance_->chartWidth = properties.number(ThemeProperties::Width) / kChartSize;
}

// ---- The legend

void DSMapControlBase::RenderLegendToMetafile(Size twips) {
  if (!instance_ || (instance_->legendPicture && instance_->IsDrawnFor(twips))) return;
  // Dropped before the style is looked at, so that a drawing whose legend was switched off does
  // not keep the old picture.
  instance_->legendPicture.reset();
  // A stored kind beyond Hidden is unknown and gets no picture. Hidden itself goes on: it is
  // measured and recorded with IsVisible off, and so its strip keeps its width.
  if (!theme_ || !style().showLegend || style().legendKind > MapLegendKind::Hidden) return;
  const auto legend = theme_.object<Legend>(Theme::Legend);
  if (style().usesLegendTitles) {
    legend.put(Legend::Title, style().legendTitle);
    legend.put(Legend::Subtitle, style().legendSubtitle);
  }
  legend.put(Legend::IsVisible, style().legendKind != MapLegendKind::Hidden);
  legend.put(Legend::IsCompact, style().legendKind == MapLegendKind::Compact);

  // Charts stand in the legend in their usual size, and beside smaller texts.
  struct Sizes {
    double title, subtitle, body;
  };
  constexpr Sizes kBesidePies{13.2, 12.2, 12.2}, kBesideBars{12, 10.2, 10.2};
  const ThemeKind kind = kindOf(theme_);
  const auto properties = theme_.object<ThemeProperties>(Theme::Properties);
  // Remembered because the legend is printed with other chart sizes, while the map uses these same
  // properties.
  const double height = properties.number(ThemeProperties::Height),
               width = properties.number(ThemeProperties::Width);
  if (kind == Pies || kind == Bars) {
    const Sizes& sizes = kind == Pies ? kBesidePies : kBesideBars;
    // The sizes are set before the aspect is read, so that the legend is measured as it will be
    // printed.
    properties.put(ThemeProperties::Height, kChartSize);
    if (kind == Bars) properties.put(ThemeProperties::Width, kChartSize);
    setTextSize(legend.object<Style>(Legend::TitleStyle), sizes.title);
    setTextSize(legend.object<Style>(Legend::SubtitleStyle), sizes.subtitle);
    setTextSize(legend.object<Style>(Legend::BodyStyle), sizes.body);
  }
  // The strip is as high as the drawing and its width follows: a legend of 50 by 200 has the
  // aspect 0.25, so a height of 8000 twips gives a width of 2000.
  instance_->legendAspect = legend.number(Legend::Width) / legend.number(Legend::Height);
  const Size size = hundredthsOf(twips.cy * instance_->legendAspect, twips.cy);
  MetafileRecorder recorder(size);
  legend.call(Legend::Print, {int32_t(recorder.dc().handle()), 0, 0, size.cx, size.cy});
  instance_->legendPicture = recorder.finish();
  // Gives the charts on the map their sizes back, which measureCharts would otherwise read as
  // those of the legend. For other kinds this writes what was already there.
  properties.put(ThemeProperties::Height, height);
  properties.put(ThemeProperties::Width, width);
}

}  // namespace vr::mapDrawing
