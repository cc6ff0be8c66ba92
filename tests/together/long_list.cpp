/*
 * Builds a list report over a shop whose sales are copied several times, so that it runs over many
 * pages. The seed decides its selection, its columns and its totals; some of these, such as a
 * total in the report's footer or "Page N of M", depend on records beyond the page shown.
 */
#include "long_list.h"

#include "chance.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/Sections.h"
#include "orders/report_parts.h"
#include "random_parts.h"
#include "random_report.h"
#include "random_selection.h"
#include "support/hosted_report.h"

namespace vr {

// Copies the sales six times with ids moved by 40: sale 1 comes back as 41, 81 and so on up to
// 241. Ids stay distinct as long as those of randomShop span no more than 40.
std::string longShop(BackEnd server) {
  return randomShop(server) + R"(
    WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 6)
      INSERT INTO sales SELECT id + 40 * i, cause, country, name, price, pieces, day, sent, paid, note, html,
        rtf, stock, due FROM n, sales;)";
}

client::Report longList(const client::Application& application, const SampleDatabase& shop, uint32_t seed) {
  using namespace client;
  Chance chance(seed);
  const Report report = newReport(application, "Long");
  addSales(report, shop);
  report.FormulaFields().Add("Letters", "Length ({sales.name})");
  report.FormulaFields().Add("Id", "\"#\" + ToText ({sales.id}, 0, \"\")");
  report.FormulaFields().Add("So far", "WhilePrintingRecords; NumberVar far := far + {sales.pieces}");
  selectRandomly(report, chance, 0);
  const Section line = band(report, "D", kLine);
  int32_t left = 0;
  // The position moves on just for a field that is taken, so the line has no gaps. Each is left
  // out once in five times.
  for (const char* field : {"{@Id}", "{sales.name}", "{sales.pieces}", "{@So far}", "{people.born}"})
    if (chance.below(5)) line.AddFieldObject(field, left += 1000, 0).setWidth(900);
  if (chance.oneIn(2)) {
    const RunningTotalFieldDefinition total = report.RunningTotalFields().Add("Run");
    total.SetSummarizedField("{sales.pieces}");
    total.setSummaryType(chance.oneIn(2) ? vrSTSum : vrSTDistinctCount);
    line.AddFieldObject("{#Run}", 6000, 0);
  }
  if (chance.oneIn(2)) band(report, "RF", kLine).AddSummaryFieldObject("{sales.pieces}", vrSTSum, 0, 0);
  if (chance.oneIn(4)) band(report, "PF", kLine).AddSpecialVarFieldObject(vrSVTPageNofM, 0, 0);
  return report;
}

}  // namespace vr
