// What clients cost a report while it prints: `walked`, when one has seen every section and object, and
// `format_event`, when a handler reads each record's amount and sets its colour. The peer is the same report
// without clients, where a formula sets the colour.

#include "client/FieldObject.h"
#include "client/Report.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "compare.h"
#include "drawing_bench.h"
#include "support/handles.h"
#include "support/orders_pages.h"

using namespace vr;

namespace {

constexpr int kOrders = 15'000;
constexpr double kLarge = 1000;
constexpr uint32_t kRed = 0x0000FF, kBlack = 0;

// Every object of the report gets its proxy. Answers the last column of the details.
client::FieldObject walk(const client::Report& report) {
  client::FieldObject last;
  for (const client::Section& section : report.Sections())
    for (const client::Object& object : section.ReportObjects()) {
      const auto field = object.as<client::FieldObject>();
      const bool ofDetails = field && section == client::Section(report.Sections()["D"]);
      if (ofDetails && (!last || field.Left() > last.Left())) last = field;
    }
  return last;
}

void measure(const std::string& name) {
  OpenReport plain = ordersReport(name, kOrders), seen(name + ".rpt"), handled(name + ".rpt");
  const auto print = [&](OpenReport& report) {
    return [&] {
      report.printTo(name + ".pdf");
    };
  };

  const auto walked = handleOf<client::Report>(seen.document());
  const client::FieldObject held = walk(walked);
  compare("object_model_walked", "without clients", print(seen), print(plain));

  const auto report = handleOf<client::Report>(handled.document());
  const client::FieldObject amount = walk(report);
  amount.setTextColor(kBlack);  // in place of the formula
  const auto listening = client::Section(report.Sections()["D"]).onFormat([&](const client::Object&) {
    amount.setTextColor(amount.Value().number() >= kLarge ? kRed : kBlack);
  });
  compare("object_model_format_event", "a conditional colour", print(handled), print(plain));
}

}  // namespace

int main(int argc, char** argv) {
  const DrawingBench bench(argc, argv);
  measure(bench / "orders");
}
