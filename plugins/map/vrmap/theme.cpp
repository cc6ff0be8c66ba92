/*
 * Ties the member ids of mapControl to the theme objects, by tables that say how a client's read,
 * write or call reaches a field or a function. A client adds a theme through the list, where
 * newTheme checks its kind and fields, and then gets at the properties and the legend as parts of
 * it. The legend keeps no size of its own: its size and its picture come from the theme it points
 * back to.
 */
#include "plugins/map/vrmap/theme.h"

#include "plugins/map/vrmap/dataset.h"
#include "plugins/map/vrmap/legend.h"

namespace vr::maps {

const Members<RangeStyle> RangeStyle::members = {part(mapControl::Range::Style, &RangeStyle::style)};

// Keeps the styles of the ranges that remain: from 5 to 7, two new ones join at the end; from 7 to
// 3, the last four go. The count is checked before the list is touched.
void ThemeProperties::setRangeCount(int32_t count) {
  if (count < 1 || count > mapControl::kMostRanges) refuse(E_INVALIDARG);
  while (ranges.items.size() < size_t(count)) ranges.items.push_back(std::make_shared<RangeStyle>());
  // This only shortens the list, since the loop above has filled it up. Growing by resize alone
  // would add null pointers.
  ranges.items.resize(size_t(count));
}

// RangeCount has a getter and a setter of its own because no field holds it: the length of the
// list of ranges is the count.
const Members<ThemeProperties> ThemeProperties::members = {
    property(mapControl::ThemeProperties::RangeMethod, &ThemeProperties::rangeMethod),
    {int32_t(mapControl::ThemeProperties::RangeCount),
     [](const std::shared_ptr<ThemeProperties>& properties, const Arguments&) {
       return Variant(int16_t(properties->ranges.items.size()));
     },
     [](ThemeProperties& properties, const Variant& count) {
       // Goes through setRangeCount, so that a client's count is checked and the styles follow it.
       properties.setRangeCount(valueOf<int32_t>(count));
     }},
    part(mapControl::ThemeProperties::RangeList, &ThemeProperties::ranges),
    property(mapControl::ThemeProperties::DotSize, &ThemeProperties::dotSize),
    property(mapControl::ThemeProperties::IsGraduated, &ThemeProperties::isGraduated),
    property(mapControl::ThemeProperties::Height, &ThemeProperties::height),
    property(mapControl::ThemeProperties::Width, &ThemeProperties::width),
    part(mapControl::ThemeProperties::SymbolStyle, &ThemeProperties::symbolStyle),
    property(mapControl::ThemeProperties::SpreadBy, &ThemeProperties::spreadBy),
    property(mapControl::ThemeProperties::KeepsEmptyRanges, &ThemeProperties::keepsEmptyRanges),
};

const Members<Legend> Legend::members = {
    property(mapControl::Legend::IsCompact, &Legend::isCompact),
    property(mapControl::Legend::IsVisible, &Legend::isVisible),
    part(mapControl::Legend::TitleStyle, &Legend::titleStyle),
    part(mapControl::Legend::SubtitleStyle, &Legend::subtitleStyle),
    part(mapControl::Legend::HeadingStyle, &Legend::headingStyle),
    part(mapControl::Legend::BodyStyle, &Legend::bodyStyle),
    property(mapControl::Legend::Title, &Legend::title),
    property(mapControl::Legend::Subtitle, &Legend::subtitle),
    property(mapControl::Legend::ShowsEmptyRanges, &Legend::showsEmptyRanges),
    method<Legend>(mapControl::Legend::Width,
                   [](Legend& legend, const Arguments&) { return Variant(legendSize(*legend.theme).cx); }),
    method<Legend>(mapControl::Legend::Height,
                   [](Legend& legend, const Arguments&) { return Variant(legendSize(*legend.theme).cy); }),
    method<Legend>(mapControl::Legend::Print,
                   [](Legend& legend, const Arguments& given) {
                     // A hidden legend prints nothing, and returns before a canvas is made from
                     // the arguments.
                     if (!legend.isVisible) return;
                     // The same size that Width and Height report, so a client can make room for
                     // the print beforehand.
                     Canvas canvas(given, legendSize(*legend.theme));
                     drawLegend(canvas, *legend.theme, {});
                   }),
    noDialog<Legend>(mapControl::Legend::Dialog),
};

// The kind is set once, by newTheme, and so listed as a constant.
const Members<Theme> Theme::members = {
    constant(mapControl::Theme::Kind, &Theme::kind),
    part(mapControl::Theme::Legend, &Theme::legend),
    part(mapControl::Theme::Properties, &Theme::properties),
    noDialog<Theme>(mapControl::Theme::Dialog),
};

// Makes a theme from a kind and a list of fields. It joins the list only after this has returned,
// so a refused field leaves no half-made theme there.
static std::shared_ptr<Theme> newTheme(const Themes& themes, const Arguments& given) {
  auto theme = std::make_shared<Theme>();
  theme->kind = given.get<mapControl::ThemeKind>(0);
  if (theme->kind < mapControl::Ranges || theme->kind > mapControl::DotDensity) refuse(E_INVALIDARG);
  // Shared with the list, not copied.
  theme->data = themes.data;
  const std::shared_ptr<FieldList> fields = given.object<FieldList>(1);
  for (const Field& field : fields->fields) {
    // The dataset's fields are numbered from 1, and the first of them is no value but the region.
    const auto number = valueOf<int32_t>(field.source);
    // With three fields in the data, 2 to 4 pass and become the indices 0 to 2. The lower bound is
    // tested first, so that a negative number never reaches the cast to size_t.
    if (number < 2 || size_t(number) > themes.data->fields.size() + 1) refuse(DISP_E_BADINDEX);
    theme->fields.push_back(size_t(number) - 2);
  }
  return theme;
}

const Members<Themes> Themes::members =
    listMembers<Themes>({method<Themes>(mapControl::Themes::Add,
                                        [](Themes& themes, const Arguments& given) {
                                          themes.items.push_back(newTheme(themes, given));
                                          return served(themes.items.back());
                                        }),
                         method<Themes>(mapControl::Themes::RemoveAll,
                                        [](Themes& themes, const Arguments&) { themes.items.clear(); })});

}  // namespace vr::maps
