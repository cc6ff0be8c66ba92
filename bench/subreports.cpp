// Customers, each with its orders in a linked subreport, from SQLite into a PDF. The peer prints the same
// lines as groups of one query. Then four times as many customers, for the time and memory that they take.
#include <sys/resource.h>

#include "compare.h"
#include "drawing_bench.h"
#include "support/customer_report.h"
#include "support/orders_database.h"

using namespace vr;

namespace {

constexpr int kOrdersOfCustomer = 30, kCustomers = 5'000, kManyCustomers = 20'000;

struct Printing {
  Printing(const std::string& name, int customers) : name(name) {
    SqliteDatabase database(name + ".db");
    generateOrders(database, customers * kOrdersOfCustomer);
    database.execute("CREATE INDEX orders_of_customer ON orders(customer)");
  }
  double timeOf(OrdersOfCustomer kind) const {
    saveCustomerReport({name + ".db"}, kind, name + ".rpt");
    OpenReport report(name + ".rpt");
    return seconds([&] { report.printTo(name + ".pdf"); });
  }

  std::string name;
};

}  // namespace

int main(int argc, char** argv) {
  const DrawingBench bench(argc, argv);
  const int scale = argc > 1 ? std::atoi(argv[1]) : 1;  // for a quick look, a part of the customers
  const Printing some(bench / "some", kCustomers / scale);
  const double ours = some.timeOf(OrdersOfCustomer::InSubreport);
  const double peer = some.timeOf(OrdersOfCustomer::Grouped);
  printf("bench subreports ratio %.2f (ours %.3f s, one query %.3f s)\n", peer / ours, ours, peer);

  const double many = Printing(bench / "many", kManyCustomers / scale).timeOf(OrdersOfCustomer::InSubreport);
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  printf("  %d customers: %.1f times as long, %ld MB\n", kManyCustomers / scale, many / ours,
         usage.ru_maxrss / 1024);
}
