// The fields of a chart's style in the order in which they are stored, for records and archives alike.
//
//   289 { first fields, [later fields] }   289 is one record; older ones end within the later fields
//
// The graph is stored beside it, under the style's id. It is read between the two lists, because the later
// fields change what comes with it.
#pragma once
#include "charts/chart/chart_style_settings.h"
#include "framework/objects/record_form.h"
#include "platform/base/text.h"

namespace vr {

struct StoredChartStyle : ChartStyleSettings {
  uint32_t id = 0;
  // Records leave "Percentage of " out of default titles, so that readers put it there in their language.
  std::array<bool, kChartTitles> saysPercentage{};
};

namespace chart_style_form {

using Style = StoredChartStyle;
using enum ChartText;

constexpr size_t kLongestFaceName = 31;  // in characters; a longer one leaves the font's face as it was.
constexpr ChartText kStoredTitles[] = {Title, Subtitle, Footnote, GroupsTitle, DataTitle, SeriesTitle};

inline ErrorCode transferFace(FieldSink& sink, LOGFONT& font) {
  std::string face = font.faceName;
  if (auto e = sink.Text(face)) return e;
  if (characterCount(face) <= kLongestFaceName) font.faceName = face;
  return 0;
}

template <ChartText... Texts>
ErrorCode faces(FieldSink& sink, Style& style) {
  ErrorCode e = 0;
  static_cast<void>(((e = transferFace(sink, style.font(Texts))) || ...));
  return e;
}

// Records have two more titles behind the third, which no chart has. `unused` says how their part is stored.
template <class F>
ErrorCode eachTitle(FieldSink& sink, As unused, F&& transfer) {
  for (ChartText title : kStoredTitles) {
    if (title == GroupsTitle && sink.Records())
      for (int i = 0; i < 2; ++i) {
        int16_t none = 0;
        std::string noText;
        if (auto e = unused == As::Text ? sink.Text(noText) : TransferValue(sink, none, unused)) return e;
      }
    if (auto e = transfer(size_t(title))) return e;
  }
  return 0;
}
inline ErrorCode titles(FieldSink& sink, Style& style) {
  return eachTitle(sink, As::Text, [&](size_t i) { return sink.Text(style.titles[i].text); });
}
inline ErrorCode defaultTitles(FieldSink& sink, Style& style) {
  return eachTitle(sink, As::Short,
                   [&](size_t i) { return TransferValue(sink, style.titles[i].isDefault, As::Short); });
}
inline ErrorCode percentageTitles(FieldSink& sink, Style& style) {
  if (sink.Archive()) return 0;
  return eachTitle(sink, As::Short,
                   [&](size_t i) { return TransferValue(sink, style.saysPercentage[i], As::Short); });
}

template <auto Member, As StoredAs>
ErrorCode eachAxis(FieldSink& sink, Style& style) {
  for (ChartValueAxis& axis : style.axes)
    if (auto e = TransferValue(sink, axis.*Member, StoredAs)) return e;
  return 0;
}
inline ErrorCode ranges(FieldSink& sink, Style& style) {
  for (ChartValueAxis& axis : style.axes)
    for (double* end : {&axis.minimum, &axis.maximum})
      if (auto e = sink.Real(*end)) return e;
  return 0;
}
inline ErrorCode gridlines(FieldSink& sink, Style& style) {
  for (VRGridlineType* lines :
       {&style.groupGridlines, &style.axis(StyleAxis::Series).gridlines,
        &style.axis(StyleAxis::Data).gridlines, &style.axis(StyleAxis::SecondData).gridlines})
    if (auto e = TransferValue(sink, *lines, As::Compact)) return e;
  return 0;
}

// Sizes are stored twice: here as steps, and later as the graph has them.
inline ErrorCode barSize(FieldSink& sink, Style& style) {
  VRBarSize size = style.GetBarSize();
  if (auto e = TransferValue(sink, size, As::Compact)) return e;
  if (!sink.IsStoring()) style.SetBarSize(size);
  return 0;
}
inline ErrorCode markerSize(FieldSink& sink, Style& style) {
  VRMarkerSize size = style.GetMarkerSize();
  if (auto e = TransferValue(sink, size, As::Compact)) return e;
  if (!sink.IsStoring()) style.SetMarkerSize(size);
  return 0;
}
// The size read here is dropped: the later one counts.
inline ErrorCode pieOptions(FieldSink& sink, Style& style) {
  if (!style.types.IsPie()) return 0;
  VRPieSize size = style.pieSize;
  if (auto e = TransferValue(sink, size, As::Compact)) return e;
  return TransferValue(sink, style.detachedSlice, As::Compact);
}
inline ErrorCode viewingAngle(FieldSink& sink, Style& style) {
  return style.types.IsThreeD() ? TransferValue(sink, style.viewingAngle, As::Compact) : 0;
}

// Eight numbers, two lists of elements with their values, one number. Nothing in them is used any more.
inline ErrorCode formerElements(FieldSink& sink, Style&) {
  if (sink.Archive()) return 0;
  int16_t number = 0;
  auto numbers = [&](int count) -> ErrorCode {
    for (; count > 0; --count)
      if (auto e = TransferValue(sink, number, As::Short)) return e;
    return 0;
  };
  if (auto e = numbers(8)) return e;
  for (int list = 0; list < 2; ++list) {
    int16_t count = 0;
    uint32_t value = 0;
    if (auto e = TransferValue(sink, count, As::Short)) return e;
    for (; count > 0; --count) {
      if (auto e = numbers(3)) return e;
      if (auto e = TransferValue(sink, value, As::DWord)) return e;
    }
  }
  return numbers(1);
}

inline ErrorCode characterSets(FieldSink& sink, Style& style) {
  for (LOGFONT& font : style.fonts) {
    if (auto e = TransferValue(sink, font.charSet, As::Byte)) return e;
    if (auto e = TransferValue(sink, font.pitchAndFamily, As::Byte)) return e;
  }
  return 0;
}
inline ErrorCode fontStyles(FieldSink& sink, Style& style) {
  if (sink.Archive()) return 0;
  for (ChartText text : {Title, Subtitle, Footnote, GroupsTitle, DataTitle, SeriesTitle, Legend, GroupLabels,
                         SeriesLabels}) {  // not the data labels
    LOGFONT& font = style.font(text);
    if (auto e = TransferValue(sink, font.weight, As::Short)) return e;
    // The flag takes two bytes in this one font.
    if (auto e = TransferValue(sink, font.italic, text == GroupsTitle ? As::Short : As::Byte)) return e;
    if (auto e = TransferValue(sink, font.underline, As::Byte)) return e;
    if (auto e = TransferValue(sink, font.strikeOut, As::Byte)) return e;
  }
  return 0;
}

inline ErrorCode elements(FieldSink& sink, Style& style) {
  return TransferList(sink, style.elements, As::Short, [&](ChartElementSettings& element) -> ErrorCode {
    for (int16_t* number : {&element.object, &element.series, &element.group})
      if (auto e = TransferValue(sink, *number, As::Short)) return e;
    if (auto e = TransferValue(sink, element.first, As::Compact)) return e;
    for (uint16_t& word : element.words)
      if (auto e = TransferValue(sink, word, As::Word)) return e;
    for (int16_t& number : element.shorts)
      if (auto e = TransferValue(sink, number, As::Short)) return e;
    return 0;
  });
}

inline ErrorCode types(FieldSink& sink, Style& style) {
  if (auto e = TransferValue(sink, style.types.type, As::Compact)) return e;
  return TransferValue(sink, style.types.subtype, As::Compact);
}

inline constexpr Step<Style> kFirstFields[] = {
    call<types>(),
    call<titles>(),
    call<faces<Title, Subtitle, Footnote, GroupsTitle, DataTitle, Legend, GroupLabels, DataLabels>>(),
    field<&Style::showLegend>(As::Short),
    field<&Style::legendPosition>(As::Compact),
    field<&Style::direction>(As::Short),
    call<barSize>(),
    call<pieOptions>(),
    call<markerSize>(),
    field<&Style::markerShape>(As::Compact),
    call<gridlines>(),
    call<ranges>(),
    call<eachAxis<&ChartValueAxis::format, As::Compact>>(),
    call<eachAxis<&ChartValueAxis::autoRange, As::Compact>>(),
    call<eachAxis<&ChartValueAxis::divisionMethod, As::Compact>>(),
    call<eachAxis<&ChartValueAxis::divisions, As::DWord>>(),
    field<&Style::colorMode>(As::Compact),
    field<&Style::dataPoint>(As::Compact),
    field<&Style::dataValueFormat>(As::Compact),
    call<viewingAngle>(),
    field<&Style::id>(As::DWord),
};

// Each group was added to the record's end as a whole: it is read only while there are bytes left.
inline constexpr Step<Style> kLaterFields[] = {
    call<formerElements>({.group = 1}),
    call<faces<SeriesTitle, SeriesLabels>>({.group = 2}),
    call<characterSets>({.group = 2}),
    field<&Style::pieSize>(As::Short, {.group = 3}),
    field<&Style::barPercentage>(As::Short, {.group = 3}),
    field<&Style::markerWidth>(As::Short, {.group = 3}),
    call<fontStyles>({.group = 4}),
    call<defaultTitles>({.group = 5}),
    call<elements>({.group = 6}),
    field<&Style::pieLegendLayout>(As::Compact, {.group = 7}),
    call<eachAxis<&ChartValueAxis::autoScale, As::Compact>>({.group = 7}),
    field<&Style::styleValue>(As::Short, {.group = 8}),
    call<percentageTitles>({.group = 9}),
    field<&Style::setsOptionsByItself>(As::Short, {.group = 10}),
};

}  // namespace chart_style_form
}  // namespace vr
