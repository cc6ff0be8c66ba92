// What a function of an outside library counts. The sample's tickets go on from print to print.
#include <sstream>

#include "formula/ufl/libraries.h"
#include "output/print/viewed.h"
#include "report/bands/layout_edits.h"
#include "support/library_folders.h"

namespace vr {
namespace {

// The destructor body runs before the members and the base are destroyed, so the libraries are
// unloaded while the base still exists.
struct Tickets : TestLibraryFolders {
  ~Tickets() { FLUserFunctionLibraries::UnloadAll(); }
  const Library sample = install("sample_functions", "k7wsample.so");
};

// Gives 120 different items: a10 to a49, then the same numbers with b and c. Two digits throughout
// keep their order as text equal to the order here.
std::vector<std::string> manyItems() {
  std::vector<std::string> items;
  for (char group : {'a', 'b', 'c'})
    for (int i = 10; i < 50; ++i) items.push_back(group + std::to_string(i));
  return items;
}

// Takes the words that begin with a digit, in the order of the page's text. An item such as b12
// begins with a letter and is skipped.
std::vector<int> ticketsOn(Viewed<Book>& book, uint32_t page) {
  std::istringstream words(book.show(page));
  std::vector<int> tickets;
  for (std::string word; words >> word;)
    if (std::isdigit(uint8_t(word[0]))) tickets.push_back(std::stoi(word));
  return tickets;
}

// So many pages are not kept: the first ones are formatted again, with the states that they began with.
void checkTickets(Viewed<Book>& book) {
  // The counter may stand anywhere after earlier prints, so the first ticket on page 1 sets the
  // start. The loop shows that page again and must find the same number there.
  int next = ticketsOn(book, 1).at(0);
  std::vector<std::vector<int>> tickets;
  for (uint32_t page = 1; page < 24; ++page)
    for (const int ticket : tickets.emplace_back(ticketsOn(book, page))) CHECK(ticket == next++);
  for (const uint32_t page : {3u, 2u}) CHECK(ticketsOn(book, page) == tickets[page - 1]);
}

}  // namespace

TEST_CASE_FIXTURE(Tickets, "Records keep their tickets from page to page, also after a refresh") {
  for (const bool refreshed : {false, true}) {
    CAPTURE(refreshed);
    Viewed<Book> book(manyItems());
    // The show of Viewed, which takes a page number, hides the one of Book, hence the qualified
    // name.
    book.Book::show(book.details(), "ToText (NextTicket (), 0, '')");
    book.setUp(5);
    book.show(1);
    if (refreshed) REQUIRE(book.job->Refresh(kCaller, [] {}) == S_OK);
    checkTickets(book);
  }
}

TEST_CASE_FIXTURE(Tickets, "Tickets that are added to a report that was shown are those of a new one") {
  Viewed<Book> book(manyItems());
  book.setUp(5);
  book.show(1);
  RDReportDefinition& report = book.report.definition();
  InsertObject(report,
               std::make_unique<RDFieldObject>(
                   &book.details(), &book.report.addFormula("Ticket", "ToText (NextTicket (), 0, '')"),
                   report.GetFontManager()->GetFont({.face = "Arial", .size = 180})),
               book.details(), {Book::kWidth, 0, 2 * Book::kWidth - 100, Book::kLine});
  book.report.document().SetModified(true);
  book.report.document().ResetFormatters(false);
  checkTickets(book);
}

}  // namespace vr
