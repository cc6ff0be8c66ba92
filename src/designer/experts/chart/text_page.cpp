// The page with the titles of the chart, which follow from its data unless the user types them, and with the
// fonts of all its texts.
#include <algorithm>

#include "designer/experts/chart/chart_pages.h"
#include "designer/experts/chart/chart_sheet.h"
#include "dialogs/chart-expert.h"
#include "framework/app/message.h"
#include "framework/choosers/font_dialog.h"
#include "platform/base/units.h"
#include "platform/draw/dc.h"
#include "platform/window/controls.h"
#include "text_ids.h"

namespace vr {

namespace chart_text_page {

// Limits what the user can type; a longer text that the program sets is not cut by it.
constexpr size_t kMostCharacters = 255;

using enum chartExpertTextPage::Id;

struct TitleRow {
  ChartText title;
  uint16_t isDefault, text;  // controls
};
constexpr TitleRow kTitles[] = {
    {ChartText::Title, kIsDefaultTitle, kTitle},
    {ChartText::Subtitle, kIsDefaultSubtitle, kSubtitle},
    {ChartText::Footnote, kIsDefaultFootnote, kFootnote},
    {ChartText::GroupsTitle, kIsDefaultGroupsTitle, kGroupsTitle},
    {ChartText::DataTitle, kIsDefaultDataTitle, kDataTitle},
    {ChartText::SeriesTitle, kIsDefaultSeriesTitle, kSeriesTitle},
};

enum class Charts { All, WithLegend, NoPies, ThreeD };
struct FontRow {
  ChartText text;
  // Given for each row because the list has an order of its own: the series title has place 11 but
  // comes before the group labels with place 7.
  uint32_t name;  // its place after textId::chartTexts
  Charts of = Charts::All;
};
constexpr FontRow kFonts[] = {
    {ChartText::Title, 0},
    {ChartText::Subtitle, 1},
    {ChartText::Footnote, 2},
    {ChartText::Legend, 3, Charts::WithLegend},
    {ChartText::GroupsTitle, 4, Charts::NoPies},
    {ChartText::DataTitle, 5, Charts::NoPies},
    {ChartText::SeriesTitle, 11, Charts::ThreeD},
    {ChartText::GroupLabels, 7, Charts::NoPies},
    {ChartText::DataLabels, 8, Charts::NoPies},
    {ChartText::SeriesLabels, 12, Charts::ThreeD},
};

bool hasText(const ChartStyleSettings& chart, Charts which) {
  switch (which) {
    case Charts::All: return true;
    case Charts::WithLegend: return chart.showLegend;
    case Charts::NoPies: return !chart.types.IsPie();
    case Charts::ThreeD: return chart.types.IsThreeD();
  }
  return false;
}

// Relies on the order of ChartText: the title, subtitle and footnote come before GroupsTitle and
// suit every chart, while the rest need one that is not a pie. The series title has its own, wider
// test than its font, which is listed for 3D charts only.
bool hasTitle(const ChartStyleSettings& chart, ChartText title) {
  if (title == ChartText::SeriesTitle) return chart.types.IsThreeDLike();
  return title < ChartText::GroupsTitle || !chart.types.IsPie();
}

// The settings hold the state of the page. Messages from the controls write to them at once, and
// DoDataExchange() only fills the controls from them.
class VChartExpertTextPage : public QMPropertyPage {
 public:
  explicit VChartExpertTextPage(VChartExpertSheet& sheet) : QMPropertyPage(kTemplate), sheet_(sheet) {}

 private:
  using enum chartExpertTextPage::Id;

  bool OnInitDialog() override;
  bool OnSetActive() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  void listFonts();
  LOGFONT* selectedFont() const;  // null: none
  void chooseFont();
  void setDefault(const TitleRow&, bool isDefault);

  ChartStyleSettings& settings() const { return sheet_.settings(); }

  VChartExpertSheet& sheet_;
  // The text of each row in the font list. It is rebuilt with the list, because the rows depend on
  // the type and the legend.
  std::vector<ChartText> listed_;
};

bool VChartExpertTextPage::OnInitDialog() {
  for (const TitleRow& row : kTitles) control(row.text).SendMessage(EM_LIMITTEXT, kMostCharacters);
  setText(kSample, resourceText(textId::fontSample));
  sheet_.UpdateTitles();  // The page is filled before it becomes active for the first time.
  return QMPropertyPage::OnInitDialog();
}

bool VChartExpertTextPage::OnSetActive() {
  // The data or the type may have changed on another page, so the default titles are made anew
  // before this one shows.
  sheet_.UpdateTitles();
  return QMPropertyPage::OnSetActive();
}

void VChartExpertTextPage::DoDataExchange(CDataExchange& x) {
  if (x.save) return;  // The settings have what the user did.
  setText(kIsDefaultGroupsTitle, resourceText(textId::groupTitleLabel));
  setText(kIsDefaultDataTitle, resourceText(textId::dataTitleLabel));
  // The same title serves two purposes: the series of a 3D chart, or a second data title for
  // charts that are only 3D-like.
  setText(kIsDefaultSeriesTitle,
          resourceText(settings().types.IsThreeD() ? textId::seriesTitleLabel : textId::data2TitleLabel));
  for (const TitleRow& row : kTitles) {
    const ChartTitle& title = settings().title(row.title);
    setChecked(row.isDefault, title.isDefault);
    setText(row.text, title.text);
  }
  // Filling the list also selects a row, which UpdateControls() needs for the sample and the
  // button.
  listFonts();
}

void VChartExpertTextPage::UpdateControls() {
  for (const TitleRow& row : kTitles) {
    show({row.isDefault, row.text}, hasTitle(settings(), row.title));
    // A default title cannot be typed over until its box is cleared.
    enable(row.text, !isChecked(row.isDefault));
  }
  const LOGFONT* font = selectedFont();
  enable(kChooseFont, font);
  if (font) control(kSample).SetFont(*font);
}

// ---- Titles

// A subtitle that is not made any more goes. The other titles stay, to be edited.
void VChartExpertTextPage::setDefault(const TitleRow& row, bool isDefault) {
  // A reference, so the text that UpdateTitles() puts into the settings is the one shown at the
  // end. The flag is set before that call, so that this title already counts as a default one.
  ChartTitle& title = settings().title(row.title);
  title.isDefault = isDefault;
  if (isDefault)
    sheet_.UpdateTitles();
  else if (row.title == ChartText::Subtitle)
    title.text.clear();
  setText(row.text, title.text);
}

intptr_t VChartExpertTextPage::OnMessage(const Msg& m) {
  for (const TitleRow& row : kTitles) {
    if (m.key() == command(row.isDefault)) {
      setDefault(row, isChecked(row.isDefault));
      return 0;
    }
    if (m.key() == command(row.text, EN_CHANGE)) {
      // Stored with every change of the field, so nothing is left to collect when the page is
      // saved.
      settings().SetTitle(row.title, text(row.text));
      return 0;
    }
  }
  switch (m.key()) {
    case command(kChooseFont):
    case command(kFontList, LBN_DBLCLK): chooseFont(); return 0;
  }
  return QMPropertyPage::OnMessage(m);
}

// ---- Fonts

void VChartExpertTextPage::listFonts() {
  auto& list = control<CListBox>(kFontList);
  // Remembers the text and not the row, since rows move: the groups title is row 3 without a
  // legend and row 4 with one. It has to be looked up before listed_ is cleared.
  const int before = list.GetCurSel();
  const ChartText selected = before < 0 ? ChartText::Title : listed_[size_t(before)];
  list.ResetContent();
  listed_.clear();
  for (const FontRow& row : kFonts) {
    if (!hasText(settings(), row.of)) continue;
    list.AddString(resourceText(textId::chartTexts + row.name));
    listed_.push_back(row.text);
  }
  const auto again = std::ranges::find(listed_, selected);
  // A text that is gone from the list gives way to row 0, the chart's title, which is listed for
  // every chart.
  list.SetCurSel(again == listed_.end() ? 0 : int(again - listed_.begin()));
}

// Points into the settings, so writing through it changes the chart's font.
LOGFONT* VChartExpertTextPage::selectedFont() const {
  const int row = selectedRow(kFontList);
  return row < 0 ? nullptr : &settings().font(listed_[size_t(row)]);
}

void VChartExpertTextPage::chooseFont() {
  LOGFONT* font = selectedFont();
  if (!font) return;
  // The fonts of a chart have their heights in pixels; the dialog takes and answers twips.
  LOGFONT inTwips = *font;
  // The height may be negative, which in a LOGFONT means the height of the characters without the
  // leading, so the sign is dropped for the dialog.
  inTwips.height = std::abs(font->height) * kTwipsPerPixel;
  CDC device = CDC::forMeasuring();  // It has the fonts of every printer.
  std::optional<LOGFONT> chosen = askForFont(this, inTwips, device);
  // Without an answer the chart keeps its font, as nothing has been written yet.
  if (!chosen) return;
  // Rounds to the nearest pixel and makes the height negative again. If a pixel has 15 twips, -16
  // goes out as 240 and comes back as 247 / 15 = 16, so -16; an answer of 250 gives 257 / 15 = 17,
  // so -17.
  chosen->height = -((chosen->height + kTwipsPerPixel / 2) / kTwipsPerPixel);
  *font = *chosen;
}

}  // namespace chart_text_page

std::unique_ptr<QMPropertyPage> makeChartTextPage(VChartExpertSheet& sheet) {
  return std::make_unique<chart_text_page::VChartExpertTextPage>(sheet);
}

}  // namespace vr
