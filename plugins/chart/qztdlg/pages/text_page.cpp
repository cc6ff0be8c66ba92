/*
 * Sets font and colour of the chart's texts, and the colour of its background. A list offers
 * entries that may each stand for several objects of the chart: the first object supplies the
 * values that are shown, and a choice is written to all of them. Choices go into the graph as soon
 * as their dialog is accepted, so the page has nothing to save. The sample shows the chosen entry
 * in its own font and colour, and must be invalidated after each change.
 */
#include "plugins/chart/qztdlg/pages/text_page.h"

#include <algorithm>

#include "framework/app/message.h"
#include "framework/choosers/font_dialog.h"
#include "framework/dialogs/dialog_helpers.h"
#include "framework/draw/shared_gdi.h"
#include "platform/window/controls.h"
#include "text_ids.h"

namespace vr::chartDialogs {
namespace {

namespace attribute = chartAttribute;

// A text of 12 points has 240 twips and is stored as 480.
constexpr int32_t kUnitsPerTwip = 2;                 // of FontSize: 40 units are a point
constexpr Color kNoBackground = rgb(255, 255, 255);  // of the sample, while it shows a text

}  // namespace

// What looks like one text to a person may be several, as the titles of both data axes.
std::vector<TextPage::Element> TextPage::elementsOf(ChartTypeCode type) {
  using enum ChartObject;
  constexpr uint32_t kTexts = textId::chartTexts;
  std::vector<Element> all{{kTexts, {Title}},
                           {kTexts + 1, {Subtitle}},
                           {kTexts + 2, {Footnote}},
                           {textId::chartLegend, {LegendText}}};
  auto add = [&](std::vector<Element> more) {
    all.insert(all.end(), more.begin(), more.end());
  };
  // The three kinds of chart share these names for different objects, so the title of a pie
  // appears under the same text as the title of the groups.
  constexpr uint32_t kGroupTitle = kTexts + 4, kDataTitle = kTexts + 5, kGroupLabels = kTexts + 7,
                     kDataLabels = kTexts + 8, kSeriesTitle = kTexts + 11, kSeriesLabels = kTexts + 12;
  if (IsPie(type))
    add({{kGroupTitle, {PieTitle}}, {kGroupLabels, {ChartObject::SliceLabel}}});
  else if (IsThreeD(type))
    add({{kGroupTitle, {GroupsTitle3D}},
         {kDataTitle, {DataTitle3D, RightDataTitle3D}},
         {kSeriesTitle, {SeriesTitle3D}},
         {kGroupLabels, {GroupLabels3D}},
         {kDataLabels, {DataLabels3D, RightDataLabels3D}},
         {kSeriesLabels, {SeriesLabels3D}}});
  else
    add({{kGroupTitle, {GroupsTitle}},
         {kDataTitle, {DataTitle, SecondDataTitle}},
         {kGroupLabels, {GroupLabels}},
         {kDataLabels, {DataLabels, SecondDataLabels}}});
  // The background is the one entry that is no text, and it stands last for every type.
  all.push_back({textId::chartBackground, {Page}});
  return all;
}

TextPage::TextPage(EditedChart& chart) : ChartPage(kTemplate, chart), elements_(elementsOf(chart.type())) {
  // An entry matches if the selected object is any of its objects, so selecting the title of the
  // second data axis opens the entry for both. Without a match row_ keeps its initial value.
  const auto selected = std::ranges::find_if(elements_, [&](const Element& element) {
    return std::ranges::count(element.objects, chart.selected.object) > 0;
  });
  if (selected != elements_.end()) row_ = size_t(selected - elements_.begin());
}

void TextPage::DoDataExchange(CDataExchange& x) {
  // Font and colour are already in the graph when the page is saved.
  if (x.save) return;
  auto& list = control<CListBox>(kElements);
  list.ResetContent();
  for (const Element& element : elements_) list.AddString(resourceText(element.nameText));
  list.SetCurSel(int(row_));
}

void TextPage::UpdateControls() {
  enable(kFont, hasText());
  LOGFONT sample = font();
  // In a LOGFONT a negative height is that of the characters, and 0 would mean a default size, so
  // at least one pixel is kept. At 96 dots per inch, 240 twips give 16 pixels and a height of -16.
  sample.height = -std::max(TwipsToPixels({0, sample.height}).y, 1);
  control(kSample).SetFont(sample);
  setText(kSample, hasText() ? resourceText(elements_[row_].nameText) : std::string());
}

intptr_t TextPage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kElements, LBN_SELCHANGE):
      // Without a selected row the old one stays, because row_ is used as an index into elements_.
      if (const int row = selectedRow(kElements); row >= 0) row_ = size_t(row);
      control(kSample).Invalidate();
      return 0;
    case command(kFont): chooseFont(); return 0;
    case command(kColour): chooseColour(); return 0;
    case WM_CTLCOLOR: {
      auto& colours = *reinterpret_cast<ControlColors*>(m.lParam);
      if (colours.window != control(kSample).handle()) return 0;
      // For a text the colour is that of the letters, on white; for the background entry it fills
      // the sample.
      const Color chosen = chart_.look().get(attribute::Colour, {objects().front()});
      (hasText() ? colours.text : colours.background) = chosen;
      if (hasText()) colours.background = kNoBackground;
      return 0;
    }
  }
  return ChartPage::OnMessage(m);
}

LOGFONT TextPage::font() const {
  LOGFONT font;
  // It answers the height in pixels, and FontSize has the exact one.
  GetElementFont(chart_.graph(), chart_.drawing(), objects().front(), font);
  // The sign is dropped and the units become twips, so 480 or -480 gives 240. Callers must convert
  // this height before they use it for drawing.
  font.height = std::abs(chart_.look().get(attribute::FontSize, {objects().front()})) / kUnitsPerTwip;
  return font;
}

void TextPage::chooseFont() {
  CDC screen = CDC::forMeasuring();
  const auto chosen = askForFont(this, font(), screen);
  if (!chosen) return;
  // Each object gets its font first and then its exact size. The height is in twips as font() gave
  // it, so 240 is stored as 480.
  for (const ChartObject object : objects()) {
    // It takes the height for pixels, but that is in twips: FontSize is set right afterwards.
    SetElementFont(chart_.graph(), chart_.drawing(), object, *chosen);
    chart_.look().set(attribute::FontSize, chosen->height * kUnitsPerTwip, {object});
  }
  // One report after the loop is enough for all objects, and the preview is not told of a
  // half-changed entry.
  changed();
}

void TextPage::chooseColour() {
  QMColourDialog dialog(chart_.look().get(attribute::Colour, {objects().front()}), 0, this);
  if (dialog.DoModal() != IDOK) return;
  for (const ChartObject object : objects())
    chart_.look().set(attribute::Colour, dialog.GetColor(), {object});
  changed();
}

// Both choosers write to the graph without a binding, so the sample and whoever listens to the
// chart are told here.
void TextPage::changed() {
  control(kSample).Invalidate();
  chart_.onChanged();
}

}  // namespace vr::chartDialogs
