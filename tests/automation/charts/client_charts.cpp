/*
 * Adds charts to a report's header through the client interface and gives back what they show, as
 * a PNG picture or as a line of text. Both ways first read the records into source_. The picture
 * then takes the path of a printed page, formatted and drawn object by object, while the text
 * comes from the grid of groups and series that the grid manager makes for one chart.
 */
#include "client_charts.h"

#include "charts/values/drawings.h"
#include "client/FieldDefinitions.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "output/formatting/formatter.h"
#include "platform/draw/bitmap.h"
#include "report/sources/data_source_manager.h"
#include "support/read_report.h"

namespace vr {

client::GraphObject ClientCharts::add(VRGraphDataType type, std::initializer_list<const char*> conditions,
                                      const char* value) {
  const client::Section header = report.Sections()["RH"];
  const client::GraphObject chart = header.AddGraphObject(type, 0, 0);
  chart.setHeight(4700);
  for (const char* field : conditions) chart.ConditionFields().Add(field);
  chart.SummaryFields().Add(value);
  return chart;
}

std::string ClientCharts::picture() {
  constexpr int kWidth = 450, kHeight = 320;
  must(readReport(document(), source_));
  PFReportFormatter* formatter = nullptr;
  must(PFReportFormatter::FindOrCreate(*source_, nullptr, formatter));
  // GetCachedPage below takes its page from what the formatter has built up to here, so the
  // formatting has to come first.
  uint32_t page = 1;
  must(PFPageBuilder(*formatter, PageMargins{}, words.context()).FormatUpToPage(page, PageWords::kPaper));
  auto bitmap = std::make_shared<Bitmap>(kWidth, kHeight);
  CDC dc = CDC::onBitmap(bitmap);
  // A white ground shows wherever the objects draw nothing.
  dc.FillSolidRect({0, 0, kWidth, kHeight}, rgb(255, 255, 255));
  QMDrawContext context(dc);
  // The area counts 15 units to a pixel: 6750 by 4800 for the 450 by 320 bitmap.
  for (auto& section : formatter->GetCachedPage(page)->GetSections())
    for (auto& object : section->GetObjects())
      object->Draw(context, {0, 0, kWidth * 15, kHeight * 15}, section->position);
  return writePng(*bitmap);
}

std::string ClientCharts::values(const client::GraphObject& chart) {
  must(readReport(document(), source_));
  const auto reader = makeRef<DSRecordReader>(*source_);
  must(reader->Open({}));
  Ref<DSAnalysisGrid> grid;
  auto& grids = static_cast<DSGridManager&>(document().GetDataSourceManager()->GetGridManager());
  // The cast to a reference throws std::bad_cast for an object that is no analysis object.
  must(grids.GetGrid(*reader, dynamic_cast<RDAnalysisObject&>(*QMProxy::FromUnknown(chart.get())), grid));
  std::string all;
  // Without a grid the text stays empty.
  for (size_t group = 0; grid && group < grid->GetGroupCount(); ++group) {
    all += (group ? ", " : "") + grid->GetGroupName(group);
    // A cell without a value adds nothing, and a single series goes without its name. The cast to
    // int cuts fractions off, so 5.9 reads 5.
    for (size_t series = 0; series < grid->GetSeriesCount(); ++series)
      if (const auto value = grid->GetValue(group, series))
        all += (grid->GetSeriesCount() > 1 ? " " + grid->GetSeriesName(series) : "") + " " +
               std::to_string(int(*value));
  }
  return all;
}

}  // namespace vr
