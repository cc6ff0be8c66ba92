// The stored forms of a style. chart_style_form.h has the fields.
//
//   record    289 { first fields, later fields }; the graph has a stream of its own
//   archive   first fields, later fields, the rest of the fonts, the graph
//
// An archive is the clipboard's or an undo step's. What it says of the graph must hold when the report has
// been saved or the chart is long gone, so it has the graph's bytes.
#include "charts/chart/chart_object.h"
#include "charts/chart/chart_style_form.h"
#include "charts/interface/chart_interface.h"
#include "framework/app/message.h"
#include "framework/base/user_language.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/objects/object_records.h"
#include "text_ids.h"

namespace vr {
namespace {

using chart_style_form::kFirstFields;
using chart_style_form::kLaterFields;

// The search for a style's record ends where the chart's own records end.
constexpr uint16_t kStyleTag = 289, kDefinitionEnd = 181;
constexpr uint16_t kFirstVersionWithLegendSettings = 8;

StoredChartStyle storedForm(const RDChartStyle& style) {
  StoredChartStyle stored;
  static_cast<ChartStyleSettings&>(stored) = style.settings;
  stored.id = style.GetId();
  return stored;
}

// A subtitle never says it.
template <class F>
void forEachPercentageTitle(StoredChartStyle& stored, F&& visit) {
  const std::string prefix = resourceText(textId::percentageOf);
  for (ChartText which : {ChartText::Title, ChartText::Footnote, ChartText::GroupsTitle, ChartText::DataTitle,
                          ChartText::SeriesTitle})
    visit(stored.title(which), stored.saysPercentage[size_t(which)], prefix);
}

void cutPercentages(StoredChartStyle& stored) {
  forEachPercentageTitle(stored, [](ChartTitle& title, bool& says, const std::string& prefix) {
    says = title.isDefault && title.text.starts_with(prefix);
    if (says) title.text.erase(0, prefix.size());
  });
}

void putPercentages(StoredChartStyle& stored) {
  forEachPercentageTitle(stored, [](ChartTitle& title, bool& says, const std::string& prefix) {
    if (says) title.text.insert(0, prefix);
  });
}

// In an archive, what the first fields leave out of the fonts follows at the end.
ErrorCode transferArchived(FieldSink& sink, StoredChartStyle& stored) {
  if (auto e = TransferFields(sink, stored, kFirstFields)) return e;
  if (auto e = TransferFields(sink, stored, kLaterFields)) return e;
  for (LOGFONT& font : stored.fonts) {
    for (int32_t* number : {&font.height, &font.weight})
      if (auto e = TransferValue(sink, *number, As::Long)) return e;
    for (bool* flag : {&font.italic, &font.underline, &font.strikeOut})
      if (auto e = TransferValue(sink, *flag, As::Byte)) return e;
  }
  return 0;
}

// Whether a chart of the report has a style of that number, or a later one would get it.
bool isStyleIdTaken(const RDReportDefinition& report, uint32_t id) {
  if (id >= report.GetDocument()->nextStreamId) return true;
  for (const RDSection* section : report.GetSections())
    for (const auto& object : section->GetObjects()) {
      const auto* chart = dynamic_cast<const RDChartObject*>(object.get());
      const RDChartStyle* style = chart ? chart->GetChartStyle() : nullptr;
      if (style && style->GetId() == id) return true;
    }
  return false;
}

}  // namespace

// ---- The graph's stream

bool RDChartStyle::loadGraph(QMDocBase& document, uint32_t id, bool packed) {
  DSChartInterface* chart = SelectGraph();
  const bool isThere = GetGraph() ? chart->LoadStoredGraph(document, id, packed)
                                  : DSChartInterface::LoadGraphFile(document, id, packed, graphFile_);
  if (isThere && packed) report_.GetDocument()->ReplaceAtNextSave(id, DSChartInterface::kGraphStream);
  return isThere && GetGraph();
}

ErrorCode RDChartStyle::saveGraph(QMDocBase& document, bool olderFormat) const {
  if (!GetGraph() && graphFile_.empty()) return 0;
  if (auto e = GetGraph() ? SelectGraph()->SaveStoredGraph(document, id_, olderFormat)
                          : DSChartInterface::SaveGraphFile(document, id_, graphFile_))
    return e;
  report_.GetDocument()->ReplaceAtNextSave(id_, DSChartInterface::kGraphStream);
  return 0;
}

template <class Source>
ErrorCode RDChartStyle::readFrom(Source& source, RDReportDefinition& report, Ref<RDChartStyle>& result) {
  const auto style = Ref<RDChartStyle>::adopt(new RDChartStyle(report, Unnumbered{}));
  if (auto e = style->load(source)) return e;
  result = style;
  return 0;
}

// ---- Records

ErrorCode RDChartStyle::SaveTSLV(QMTSLVStream& stream) {
  if (!SelectGraph() || !stream.document) return QMSetError(error::notSupported);
  StoredChartStyle stored = storedForm(*this);
  cutPercentages(stored);
  FieldSink sink(stream, /*storing=*/true);
  if (auto e = sink.Begin(kStyleTag, kRecordVersion, /*lengthSize=*/4)) return e;
  if (auto e = TransferFields(sink, stored, kFirstFields)) return e;
  if (auto e = saveGraph(*stream.document, stream.SaveFormat == OlderFormat)) return e;
  if (auto e = TransferFields(sink, stored, kLaterFields)) return e;
  return sink.End();
}

ErrorCode RDChartStyle::ReadFromStream(QMTSLVStream& stream, Ref<RDChartStyle>& result) {
  RDReportDefinition* report = definitionOf(stream);
  return report ? readFrom(stream, *report, result) : QMSetError(error::notSupported);
}

ErrorCode RDChartStyle::load(QMTSLVStream& stream) {
  DSChartInterface* chart = SelectGraph();
  if (!chart) return QMSetError(error::notSupported);
  StoredChartStyle stored = storedForm(*this);
  for (ChartTitle& title : stored.titles) title.isDefault = false;  // also in records that do not tell
  FieldSink sink(stream, /*storing=*/false);
  sink.stopTag = kDefinitionEnd;
  if (auto e = sink.Begin(kStyleTag, kRecordVersion, /*lengthSize=*/4)) return e;
  if (auto e = TransferFields(sink, stored, kFirstFields)) return e;

  const bool hasGraph = loadGraph(*stream.document, stored.id, /*packed=*/true);
  if (hasGraph) {
    chart->ReadElementFonts(stored);
    // Only when fonts are set for such users, the graph also gets its fonts for Japanese.
    if (isUserLanguageJapanese()) chart->ApplyElementFonts(stored);
  } else {
    chart->LoadTemplate(stored.types, stored.colorMode);
  }
  if (stored.types.type == ChartType::Unlisted) stored.types = chart->GetChartType();
  chart->SetShowLegend(stored.showLegend && !stored.types.IsThreeD());
  if (report_.GetDocument()->fileVersion.major < kFirstVersionWithLegendSettings)
    chart->ApplyLegendSettings();
  pending = {.applyLegend = true, .measure = true};

  for (ChartValueAxis& axis : stored.axes) axis.autoScale = true;  // where the record ends too early
  if (auto e = TransferFields(sink, stored, kLaterFields)) return e;
  putPercentages(stored);
  take(stored);
  if (!hasGraph) chart->ApplyChartStyle(settings);
  return sink.End();
}

void RDChartStyle::take(const StoredChartStyle& stored) {
  settings = stored;
  id_ = stored.id;
}

bool RDChartStyle::LoadOlderGraph(uint32_t id) {
  id_ = id;
  DSChartInterface* chart = SelectGraph();
  if (!chart) return false;
  if (!loadGraph(*report_.GetDocument(), id_, /*packed=*/false)) {
    chart->LoadTemplate(settings.types, settings.colorMode);
    return false;
  }
  chart->ApplyLegendSettings();
  chart->ReadChartStyle(settings);
  return true;
}

// ---- Archives

ErrorCode RDChartStyle::StoreToArchive(QMArchive& archive) const {
  DSChartInterface* chart = SelectGraph();
  if (!chart) return QMSetError(error::notSupported);
  StoredChartStyle stored = storedForm(*this);
  FieldSink sink(archive);
  if (auto e = transferArchived(sink, stored)) return e;
  std::string graph = graphFile_;
  if (GetGraph())
    if (auto e = chart->WriteGraph(graph)) return e;
  return guarded([&] {
    archive.WriteCount(uint32_t(graph.size()));
    archive.WriteBytes(graph.data(), graph.size());
  });
}

ErrorCode RDChartStyle::ReadFromArchive(QMArchive& archive, RDReportDefinition& report,
                                        Ref<RDChartStyle>& result) {
  return readFrom(archive, report, result);
}

ErrorCode RDChartStyle::load(QMArchive& archive) {
  DSChartInterface* chart = SelectGraph();
  if (!chart) return QMSetError(error::notSupported);
  StoredChartStyle stored = storedForm(*this);
  FieldSink sink(archive);
  if (auto e = transferArchived(sink, stored)) return e;
  std::string graph;
  if (auto e = guarded([&] {
        graph.resize(archive.ReadCount());
        archive.ReadBytes(graph.data(), graph.size());
      }))
    return e;
  take(stored);
  // A chart that comes back keeps its number. A copy of a chart that is still there gets its own.
  if (isStyleIdTaken(report_, id_)) TakeNewId();
  if (!GetGraph()) {
    graphFile_ = std::move(graph);
  } else if (graph.empty() || !chart->ReadGraph(graph)) {
    chart->LoadTemplate(settings.types, settings.colorMode);
    chart->ApplyChartStyle(settings);
  }
  return 0;
}

}  // namespace vr
