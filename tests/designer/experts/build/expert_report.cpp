/*
 * Builds reports through the expert for tests and turns the results into text that can be
 * compared. The constructor makes an orders database in a folder of its own and an empty report
 * over it; the calls that follow fill the settings, and build() applies them to the document.
 * enterAgain() then swaps these settings for ones read from the report. print() goes through a
 * real PDF and shows what a reader sees, while layout() lists the objects and their places in the
 * definition.
 */
#include "designer/experts/build/expert_report.h"

#include <doctest/doctest.h>

#include <set>

#include "charts/chart/chart_style.h"
#include "framework/document/summary_info.h"
#include "output/print/pdf_pages.h"
#include "report/document/report_template.h"
#include "report/fields/field_manager.h"
#include "report/text/text_object.h"

namespace vr {

// The order matters: the database is filled before the report takes its tables, and the settings
// come last because they are made from the finished document. The folder is declared before the
// database, so it exists when the file is opened.
ExpertReport::ExpertReport(ExpertKind kind, int orders)
    : database(folder / "orders.db"), document_(RDReportDocTemplate::GetInstance().CreateNewDocument()) {
  generateOrders(database, orders);
  if (!document_->OnNewDocument()) throw std::runtime_error("no new report");
  addOrdersTables(definition().GetDatabaseDefinition(), {folder / "orders.db"}, {"Orders", "Customers"});
  document_->GetSummaryInfo()->SetTitle("Orders of our customers");
  settings_.emplace(document_.get()).expertKind = kind;
}

RDSection& ExpertReport::section(AreaKind kind, bool header) const {
  return *definition().GetSection(kind, 0, 0, header);
}

// A failed search throws through must; one that succeeds without finding anything leaves null and
// gets a message with the name.
RDFieldDefinition& ExpertReport::field(std::string_view name) const {
  RDFieldDefinition* found = nullptr;
  must(definition().GetFieldManager().FindFieldByName(name, found));
  if (!found) throw std::runtime_error("there is no field " + std::string(name));
  return *found;
}

// The old settings are destroyed, so references into them, such as the one addGroup returns, end
// here.
void ExpertReport::enterAgain() {
  must(settings_.emplace(document_.get()).InitFromReport());
}

void ExpertReport::choose(std::initializer_list<const char*> names) {
  for (const char* name : names) settings_->AddField(field(name));
}

// Each total is also asked for as a grand total. The reference is to the group just added, so that
// a caller can change its options before the build.
GroupWizardInfo& ExpertReport::addGroup(const char* on, std::initializer_list<Total> totals) {
  auto group = std::make_unique<GroupWizardInfo>(RDGroupOptions(&field(on)));
  for (const Total& total : totals) {
    auto item = std::make_unique<GroupWizardSortItem>(SummaryOperands{&field(total.field), total.operation},
                                                      SummaryUses{.grandTotal = true});
    item->sortDirection = total.sort;
    group->summaries.Add(std::move(item));
  }
  settings_->groups.Add(std::move(group));
  return *settings_->groups[settings_->groups.GetSize() - 1];
}

void ExpertReport::build() {
  must(BuildExpertReport(document(), *settings_));
}

void ExpertReport::checkSameWhenBuiltAgain() {
  const std::string arranged = layout(), printed = print();
  enterAgain();
  build();
  CHECK(layout() == arranged);
  CHECK(print() == printed);
}

// Works from the groups in the settings, not from the report. The place is set before FitTo adapts
// the choice to it. chartObject is left alone, so a chart that is already there gets moved instead
// of joined by another.
void ExpertReport::addChart(uint16_t place) {
  ExpertChartInfo& chart = settings_->chart;
  const ChartSource source(settings_->groups);
  chart.choice = proposeChart(source);
  chart.choice.place = place;
  chart.choice.groups.FitTo(source, place);
  chart.style = makeRef<RDChartStyle>(definition());
  chart.style->settings.types = {ChartType::Bar, ChartSubtype::Bars};
  chart.typeChanged = true;
}

std::string ExpertReport::print() {
  const std::string pdf = folder / "printed.pdf";
  choosePdf(definition(), pdf);
  PrintExportJob* job = nullptr;
  must(document().GetPrintExportJob(job));
  const Variant missing;
  if (job->PrintOut(Variant(false), missing, missing, missing, missing, IReport::iid) != S_OK)
    must(QMGetCurrentError().code());
  std::string lines;
  const std::vector<std::vector<std::string>> pages = linesOfPdf(pdf);
  for (const std::vector<std::string>& page : pages) {
    // On later pages, skips the leading lines that equal those of the first page. If both begin
    // with "Title" and "day", i reaches 2 and only the rest is taken.
    size_t i = 0;
    while (&page != &pages.front() && i < pages[0].size() && i < page.size() && page[i] == pages[0][i]) ++i;
    // The last line is dropped only when it is the page's own number: "2" goes from page 2, but
    // "60" stays.
    for (; i < page.size(); ++i)
      if (i + 1 < page.size() || page[i] != std::to_string(&page - pages.data() + 1)) lines += page[i] + '\n';
  }
  return lines;
}

std::map<std::string, Point> ExpertReport::printedPlaces() {
  print();
  std::map<std::string, Point> places;
  std::istringstream lines(outputOf({"pdftotext", "-bbox", "-l", "1", folder / "printed.pdf", "-"}));
  for (std::string line; std::getline(lines, line);) {
    // pdftotext gives points, and 20 twips make one: 36.5 becomes 730. Lines that are not words
    // fail the scan. insert keeps the first place of a word that occurs again.
    double x = 0, y = 0;
    const size_t word = line.find("\">") + 2;
    if (sscanf(line.c_str(), " <word xMin=\"%lf\" yMin=\"%lf\"", &x, &y) == 2)
      places.insert({line.substr(word, line.rfind("</") - word),
                     {int32_t(std::lround(x * 20)), int32_t(std::lround(y * 20))}});
  }
  return places;
}

std::string ExpertReport::layout() const {
  std::string all;
  for (const RDSection* section : definition().GetSections()) {
    // Sorted by top, then left, so a mere change in the order of a section's objects makes no
    // difference.
    std::set<std::tuple<int32_t, int32_t, int32_t, int32_t, std::string>> objects;
    for (auto& object : section->GetObjects()) {
      const Rect rect = object->GetContentRect();
      const auto* text = dynamic_cast<const RDTextObject*>(object.get());
      const RDFieldDefinition* field = object->GetFieldDefinition();
      objects.insert({rect.top, rect.left, rect.right, rect.bottom,
                      field  ? field->GetFormulaName()
                      : text ? text->GetText()
                             : object->GetKindName()});
    }
    all += section->GetShortDescription() + ", " + std::to_string(section->GetHeight()) + '\n';
    for (auto& [top, left, right, bottom, name] : objects)
      all += "  " + name + ' ' + std::to_string(left) + ' ' + std::to_string(top) + ' ' +
             std::to_string(right) + ' ' + std::to_string(bottom) + '\n';
  }
  return all;
}

std::string ExpertReport::select(const std::string& sql) {
  std::string lines;
  for (const std::vector<std::string>& row : database.query(sql)) lines += row[0] + '\n';
  return lines;
}

}  // namespace vr
