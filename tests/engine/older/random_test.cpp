// Random reports from before version 5. VR_SEEDS=FIRST-LAST runs some of them again, or many more.
#include <filesystem>

#include "support/kept_report.h"
#include "support/older_file.h"
#include "support/seeds.h"
#include "together/chance.h"

using namespace vr;

namespace {

// Its selection is one that the maker knows how to apply to the saved rows.
std::string randomLines(Chance& chance, const std::string& selection) {
  constexpr const char* kGroups[] = {"clients.NAME", "clients.NAME descending", "orders.PAID",
                                     "orders.CLIENT"};
  constexpr const char* kDetails[] = {
      "section details\nrow 0 1500 orders.ID | 2000 1500 @Double | 4000 1500 #record number\n",
      "section details: suppress blank lines\nrow 0 1500 orders.ID\nrow 0 1500 orders.NOTE grows\n",
      "crosstab sum(orders.AMOUNT) of clients.NAME by orders.CLIENT\n",
      "plainCrosstab sum(orders.AMOUNT) of clients.NAME by orders.CLIENT\n"};
  // The group header and footer stand around the chosen details, and the grand total has an
  // average and a text maximum, so values are summed at both levels whatever the chance picks.
  return "table orders orders.dbf\ntable clients clients.dbf\nlink orders.CLIENT = clients.ID\n" +
         (selection.empty() ? "" : "select " + selection + "\n") +
         "formula Double number = {orders.AMOUNT} * 2\nsort orders.ID" +
         (chance.oneIn(2) ? " descending" : "") + "\ngroup " + chance.any(kGroups) +
         "\nsection group header 1\nrow 0 3000 name(1)\n" + chance.any(kDetails) +
         "section group footer 1\nrow 0 1500 sum(orders.AMOUNT)\n" +
         "section grand total\nrow 0 1500 average(orders.AMOUNT) | 2000 1500 maximum(clients.NAME)\n";
}

}  // namespace

TEST_CASE("Random older reports show the same from their tables and from their own records") {
  forEachSeed(seedsUpTo(5), [](uint32_t seed) {
    // Each seed has a Chance of its own, so its report does not depend on the seeds run before it.
    Chance chance(seed);
    const std::string selection = chance.oneIn(2) ? "{orders.AMOUNT} > 0" : "",
                      lines = randomLines(chance, selection);
    // Both files have the same design; only the second one carries records. The first gives the
    // pages to expect.
    const OlderFile older({}, lines), saved("saved 2001-02-03 04:05:06\n", lines);
    const std::string pages = KeptReport(older.file).pages();
    // With the tables and their memo file gone, the second report has nothing but its own records
    // to print.
    for (const char* table : {"orders.dbf", "orders.dbt", "clients.dbf"})
      std::filesystem::remove(saved / table);
    KeptReport report(saved.file);
    if (chance.oneIn(2)) {
      // The narrower selection must change the pages, and going back must bring every record
      // again, though the tables cannot supply them.
      report.select("{orders.ID} > 11");
      CHECK(report.pages() != pages);
      report.select(selection);
    }
    CHECK(report.pages() == pages);
    // The report is opened afresh for each format, so neither the selections above nor the other
    // save have touched it.
    for (const FileFormat format : {FileFormat::Current, FileFormat::Older})
      CHECK(KeptReport(KeptReport(saved.file).save(format)).pages() == pages);
  });
}
