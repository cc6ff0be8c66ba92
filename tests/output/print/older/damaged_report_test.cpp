/*
 * Cuts older reports short or falsifies counts in their header, and expects an error code and an
 * empty temporary folder each time. DamagedShop has the maker write a whole report and hands back
 * its bytes; its open writes changed bytes to another file and opens that in a new document. The
 * tests treat the bytes as a chain of records to find the places to damage.
 */
#include "old_shop.h"
#include "platform/window/script.h"
#include "report/document/report_template.h"
#include "support/own_temporary_folder.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

constexpr char kReport[] = R"(saved 2001-02-03 04:05:06
select {orders.AMOUNT} < 1000
formula Double number = {orders.AMOUNT} * 2
parameter Greeting = Grüße
sort orders.ID
group clients.COUNTRY
section page header
text Orders | by country
section details
row 0 1000 orders.ID | 4500 1000 orders.NOTE grows
section group footer 1
row 0 1000 sum(orders.AMOUNT) framed
line 0 100 0 to 0 5000 0
box 0 0 0 to 0 3000 bottom
section report footer
row 0 1000 ?Greeting
picture 6000 0 6600 400 FF0000
chart 0 800 5000 3800 sum(orders.AMOUNT)
)";
constexpr uint16_t kFirstSavedBlock = 0x102E;

struct DamagedShop : OldShop {
  const OwnTemporaryFolder temporary;

  ErrorCode open(const std::string& bytes) const {
    writeFile(*this / "changed.rpt", bytes);
    DialogScript::answer("No box has this text", IDOK);  // With a script waiting, no message box waits.
    const Kept<RDReportDocument> report = RDReportDocTemplate::GetInstance().CreateNewDocument();
    const ErrorCode code = report->OpenDocumentFile(*this / "changed.rpt", QMDoc::OpenToRead);
    DialogScript::failures();
    return code;
  }
  std::string madeReport(const std::string& lines) const {
    write("whole.rpt", lines);
    return readFile(*this / "whole.rpt");
  }
};

// The lower byte comes first, so 2E 10 gives 0x102E. Without the casts to uint8_t, a byte from
// 0x80 on could count as negative.
uint16_t wordAt(const std::string& bytes, size_t place) {
  return uint16_t(uint8_t(bytes[place]) | uint8_t(bytes[place + 1]) << 8);
}

}  // namespace

TEST_CASE_FIXTURE(DamagedShop,
                  "An older report that is cut says so, leaves no files, and the next one opens") {
  for (const std::string crossTab :
       {"", "crosstab sum(orders.AMOUNT) of clients.COUNTRY by orders.KIND\n",
        "plainCrosstab sum(orders.AMOUNT) of clients.COUNTRY by orders.KIND\n"}) {
    const std::string whole = madeReport(kReport + crossTab);
    // A record is a tag and a length of two bytes each, then its data, so a length of 7 puts the
    // next record 11 bytes on. The walk begins behind the header and ends once the record 0x102E
    // has been cut too; without that record it would run past the end.
    uint16_t tag = 0;
    // What is missing behind the saved data leaves out columns that only the selection needs.
    for (size_t start = 4 + wordAt(whole, 2); tag != kFirstSavedBlock;
         start += 4 + wordAt(whole, start + 2)) {
      tag = wordAt(whole, start);
      CAPTURE(start);
      CAPTURE(tag);
      // The first cut falls between two records, the second in the middle of a length.
      for (const size_t cut : {start, start + 3}) {
        const ErrorCode code = open(whole.substr(0, cut));
        CHECK((code == error::invalidTlvRecord || code == error::endOfFile));
        CHECK(temporary.isEmpty());
      }
    }
    CHECK(open(whole) == 0);
    CHECK(temporary.isEmpty());
  }
}

TEST_CASE_FIXTURE(DamagedShop, "Wrong counts in an older report's header are errors") {
  const std::string whole = madeReport(kReport);
  constexpr size_t kHeaderData = 4;
  for (const size_t count : {10, 12, 14, 16, 18, 20}) {  // sections, groups, two kinds of sorts, lines, boxes
    CAPTURE(count);
    std::string changed = whole;
    // This is the lower byte of a count of two bytes, which becomes at least 127, far more than
    // the report has of anything counted here.
    changed[kHeaderData + count] = 0x7F;
    CHECK(open(changed) == error::invalidTlvRecord);
    CHECK(temporary.isEmpty());
  }
}
