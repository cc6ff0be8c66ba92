/*
 * Checks how a chart style is kept: in the records of a report, in archives that are pasted from,
 * and in copies that share a graph. The helpers fill a style with unusual values, store it and
 * read it back, and the results are compared as records, byte for byte, or as whole settings.
 * Records and archives carry the number of the style along, while a copy made in memory gets a new
 * one.
 */
#include "charts/chart/chart_style_form.h"
#include "charts/interface/chart_interface.h"
#include "support/charted_report.h"

using namespace vr;

namespace {

// Changes all that a style keeps, apart from its type.
void changeAll(ChartStyleSettings& style) {
  // Titles with an even index pass for default ones, so title 5 does not. The umlauts show whether
  // text other than ASCII survives.
  for (size_t i = 0; i < kChartTitles; ++i)
    style.titles[i] = {"Title " + std::to_string(i) + " für Süd", i % 2 == 0};
  // The divisors differ, so that neighbouring fonts do too: index 0 is Times New Roman, -12, 700,
  // italic and underlined, index 1 is Courier New, -13, 400 and plain.
  for (size_t i = 0; i < kChartTexts; ++i) {
    LOGFONT& font = style.fonts[i];
    font.faceName = i % 2 ? "Courier New" : "Times New Roman";
    font.height = -int32_t(12 + i);
    font.weight = i % 3 ? 400 : 700;
    font.italic = i % 4 == 0;
    font.underline = i % 5 == 0;
  }
  style.direction = vrHorizontalGraph;
  style.detachedSlice = vrLargestSlice;
  style.markerShape = vrDiamondShape;
  style.groupGridlines = vrMinorGridlines;
  // Each axis gets values of its own, so mixed-up axes would show. 70000 does not fit into 16
  // bits.
  for (size_t i = 0; i < style.axes.size(); ++i)
    style.axes[i] = {.minimum = -1.5 * double(i),
                     .maximum = 1e6 + double(i),
                     .format = VRNumberFormat(i + 1),
                     .autoRange = i == 1,
                     .autoScale = i == 2,
                     .divisionMethod = vrManualDivision,
                     .divisions = 70000 + int32_t(i),
                     .gridlines = VRGridlineType(i + 1)};
  style.pieSize = vrSmallPieSize;
  style.barPercentage = 40;
  style.markerWidth = 1000;
  style.showLegend = false;
  style.legendPosition = ChartLegendPosition::Bottom;
  style.pieLegendLayout = vrPercentAndAmountLayout;
  style.colorMode = vrBlackAndWhiteGraph;
  style.dataPoint = vrShowValue;
  style.dataValueFormat = vrThousandsNoDecimal;
  style.viewingAngle = vrBirdsEyeAngle;
  // A negative number and 65535, the largest of 16 bits, show whether sign and width are kept.
  style.elements = {{.object = 259, .series = 1, .group = -3, .first = 7, .words = {1, 2, 65535}}};
  style.styleValue = 12;
  style.setsOptionsByItself = true;
}

std::string fontOf(const LOGFONT& font) {
  return font.faceName + " " + std::to_string(font.height) + " " + std::to_string(font.weight) +
         (font.italic ? " italic" : "") + (font.underline ? " underlined" : "");
}

std::string archiveOf(const ChartedReport& report, const RDChartStyle& style) {
  QMMemFile file;
  QMArchive to(file, QMArchive::store, &report.document(), true);
  must(style.StoreToArchive(to));
  // The archive is closed before the bytes are taken, or those that it still holds could be
  // missing.
  must(to.Close());
  return file.Detach();
}

Ref<RDChartStyle> pastedFrom(const ChartedReport& report, std::string archive) {
  QMMemFile file(std::move(archive));
  QMArchive from(file, QMArchive::load, &report.document(), true);
  Ref<RDChartStyle> style;
  must(RDChartStyle::ReadFromArchive(from, report.definition(), style));
  return style;
}

}  // namespace

TEST_CASE("A new chart has Arial in the sizes of its texts, at 96 dots an inch") {
  ChartedReport report;
  const auto style = makeRef<RDChartStyle>(report.definition());
  // A negative height in a LOGFONT is that of the characters themselves, without the space above
  // them; at 96 dots an inch, 18 pixels are 13.5 points.
  const char* fonts[] = {"Arial -18 700", "Arial -13 400", "Arial -10 700 italic", "Arial -10 700",
                         "Arial -10 700", "Arial -10 700", "Arial -9 400",         "Arial -9 400",
                         "Arial -9 400",  "Arial -9 400"};
  for (size_t i = 0; i < kChartTexts; ++i) CHECK(fontOf(style->settings.fonts[i]) == fonts[i]);
}

TEST_CASE("A style keeps all its settings in records and archives") {
  ChartedReport report;
  for (ChartTypes types : {kBars, ChartTypes{ChartType::Pie, ChartSubtype::Pie},
                           ChartTypes{ChartType::Riser, ChartSubtype::Risers}}) {
    CAPTURE(int(types.type));
    const Ref<RDChartStyle> style = report.style(types);
    changeAll(style->settings);
    style->ApplyToGraph();
    const std::string record = report.record(*style);
    const Ref<RDChartStyle> read = report.readStyle(record);
    CHECK(report.record(*read) == record);
    CHECK(read->GetId() == style->GetId());
    CHECK(bool(read->pending));

    const ChartStyleSettings& settings = read->settings;
    CHECK(settings.title(ChartText::SeriesTitle).text == "Title 5 für Süd");
    CHECK(settings.title(ChartText::DataTitle).isDefault);
    CHECK(settings.axis(StyleAxis::Series).divisions == 70002);
    CHECK(settings.axis(StyleAxis::SecondData).gridlines == vrMajorGridlines);
    CHECK(settings.elements.at(0).words[2] == 65535);
    CHECK(settings.fonts == style->settings.fonts);  // also of texts that the type does not show
    // Only types with depth keep the viewing angle and only pies the detached slice; the others
    // read back the standard values, although changeAll has set both.
    CHECK(settings.viewingAngle == (types.IsThreeD() ? vrBirdsEyeAngle : vrStandardAngle));
    CHECK(settings.detachedSlice == (types.IsPie() ? vrLargestSlice : vrNoSlice));

    const Ref<RDChartStyle> pasted = pastedFrom(report, archiveOf(report, *style));
    ChartStyleSettings kept = style->settings;  // Each type has only its own.
    // The two fields that depend on the type are taken from what the record gave; all else must be
    // just as it was set.
    kept.detachedSlice = settings.detachedSlice;
    kept.viewingAngle = settings.viewingAngle;
    CHECK(pasted->settings == kept);
    // Equal records also mean that the pasted style has kept its number.
    CHECK(report.record(*pasted) == record);
  }
}

TEST_CASE("No later style gets the number of one that was pasted") {
  ChartedReport report;
  const std::string copied = archiveOf(report, *report.style());
  ChartedReport openedAgain;  // It was closed without saving, so it draws the same numbers once more.
  const Ref<RDChartStyle> pasted = pastedFrom(openedAgain, copied);
  // The pasted style keeps the number it was stored with, which openedAgain has not given out
  // itself, so the next style there must pass over it.
  CHECK(openedAgain.style()->GetId() != pasted->GetId());
}

TEST_CASE("A record that ends early leaves the defaults of its time") {
  ChartedReport report;
  const Ref<RDChartStyle> style = report.style();
  StoredChartStyle stored;
  static_cast<ChartStyleSettings&>(stored) = style->settings;
  stored.types = {ChartType::Pie, ChartSubtype::Pie};
  stored.pieSize = vrSmallPieSize;
  stored.SetTitle(ChartText::Title, "Sales");
  // A LOGFONT has room for 31 characters and the closing null, so 40 do not fit.
  stored.font(ChartText::Title).faceName = std::string(40, 'x');
  stored.font(ChartText::Footnote).faceName = "Courier New";
  // These are 16 characters, but 34 bytes in UTF-8: the limit has to be counted in characters.
  stored.font(ChartText::Subtitle).faceName = "ヒラギノ角ゴシック Pro W3";  // short, but for its bytes
  stored.id = 4711;
  std::string bytes;
  must(report.write(bytes, [&](QMTSLVStream& to) -> ErrorCode {
    FieldSink sink(to, true);
    must(sink.Begin(289, 0x700, 4));
    // With kFirstFields alone the record ends where the later fields would follow, so the small
    // pie size set above does not get into the bytes.
    must(TransferFields(sink, stored, chart_style_form::kFirstFields));
    return sink.End();
  }));
  const Ref<RDChartStyle> read = report.readStyle(bytes);
  const ChartStyleSettings& settings = read->settings;
  CHECK(settings.title(ChartText::Title).text == "Sales");
  CHECK_FALSE(settings.title(ChartText::Title).isDefault);
  CHECK(settings.axis(StyleAxis::Data).autoScale);
  CHECK(settings.pieSize == vrLargePieSize);  // Only the later fields have it.
  CHECK(settings.elements.empty());
  CHECK(settings.font(ChartText::Title).faceName == "Arial");  // too long a name
  CHECK(settings.font(ChartText::Footnote).faceName == "Courier New");
  CHECK(settings.font(ChartText::Subtitle).faceName == "ヒラギノ角ゴシック Pro W3");
}

TEST_CASE("Default titles are stored without \"Percentage of\", and keep it while they are saved") {
  ChartedReport report;
  const Ref<RDChartStyle> style = report.style();
  // One title passes for a default and one does not; only the first loses the words in the record.
  style->settings.title(ChartText::Title) = {"Percentage of Amount", true};
  style->settings.title(ChartText::DataTitle) = {"Percentage of Quantity", false};
  const std::string record = report.record(*style);
  CHECK(record.find("Percentage of Amount") == std::string::npos);
  CHECK(record.find("Percentage of Quantity") != std::string::npos);
  // Saving must leave the style itself as it was, and reading puts the words back.
  CHECK(style->settings.title(ChartText::Title).text == "Percentage of Amount");
  CHECK(report.readStyle(record)->settings.title(ChartText::Title).text == "Percentage of Amount");
}

TEST_CASE("A style that takes over another's settings keeps what belongs to its own type") {
  ChartedReport report;
  const Ref<RDChartStyle> lines = report.style({ChartType::Line, ChartSubtype::Lines}), bars = report.style();
  bars->settings.axis(StyleAxis::Data).maximum = 500;
  bars->settings.legendPosition = ChartLegendPosition::Left;
  bars->settings.titles = {{{"Bars", false}, {"By city", false}}};
  lines->settings.title(ChartText::Title) = {"Lines", false};
  // The subtitle no longer counts as a default, yet no text was written into it. It is still taken
  // over from the bars, while "Lines" stays.
  lines->settings.title(ChartText::Subtitle).isDefault = false;
  const uint32_t before = lines->GetId();
  lines->TakeSettingsFrom(*bars);
  CHECK(lines->settings.axis(StyleAxis::Data).maximum == 500);
  CHECK(lines->settings.legendPosition == ChartLegendPosition::Right);
  CHECK(lines->settings.title(ChartText::Title).text == "Lines");
  CHECK(lines->settings.title(ChartText::Subtitle).text == "By city");
  CHECK(lines->GetId() != before);
}

TEST_CASE("Copies share a graph until one is detached") {
  ChartedReport report;
  const Ref<RDChartStyle> style = report.style();
  const auto copy = makeRef<RDChartStyle>(*style);
  CHECK(copy->GetGraph() == style->GetGraph());
  CHECK(copy->GetId() != style->GetId());
  // From here on a change reaches the copy's graph only; before, both styles would have seen it.
  copy->DetachGraph();
  CHECK(copy->GetGraph() != style->GetGraph());
  copy->SelectGraph()->SetChartType({ChartType::Pie, ChartSubtype::Pie});
  CHECK(style->SelectGraph()->GetChartType() == kBars);
}

TEST_CASE("Version 7.0 has the types of charts up to stock charts, and others are not saved for it") {
  ChartedReport report;
  for (const ChartSubtypeRow& row : chartSubtypes()) {
    CAPTURE(int(row.subtype));
    const auto style = makeRef<RDChartStyle>(report.definition());
    style->settings.types = {row.type, row.subtype};
    std::string bytes;
    const auto save = [&](QMTSLVStream& to) {
      return style->SaveTSLV(to);
    };
    // An error code comes back from write, so ! means that the style was saved. The comparison
    // relies on the order of ChartType: types that version 7.0 lacks must come after Stock.
    CHECK(!report.write(bytes, save, OlderFormat) == (row.type <= ChartType::Stock));
  }
}
