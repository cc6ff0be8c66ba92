// What clients see and may do while a report is formatted.
#include "automation/report/field_mapping_data.h"
#include "automation/report/formatting_info.h"
#include "client/ExportOptions.h"
#include "client/FieldMappingData.h"
#include "client/FieldObject.h"
#include "client/FormattingInfo.h"
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/PrintingStatus.h"
#include "client/Report.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/viewer/page_source.h"
#include "output/formatting/book.h"
#include "output/print/pdf_pages.h"
#include "output/print/viewed.h"
#include "support/exported_file.h"
#include "support/handles.h"
#include "support/kept_report.h"
#include "support/orders_pages.h"
#include "support/seeds.h"
#include "together/chance.h"

using namespace vr;
using client::Report;

namespace {

// Whatever the format, the output goes to the same "book.pdf" in the book's own folder, so a test
// can look for one file after any kind of run.
struct PrintedBook : Book {
  using Book::Book;
  void print() {
    fillTables();
    // "this->" is needed because the local variable hides the member of the same name, even in its
    // own initializer.
    const Report report = handleOf<Report>(this->report.document());
    report.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", folder / "book.pdf");
    report.setDisplayProgressDialog(false);
    report.PrintOut(false);
  }
  // Each line is followed by a space, so the expected texts end with one too.
  std::string wordsOfPages() const {
    std::string words;
    for (const auto& page : linesOfPdf(folder / "book.pdf"))
      for (const std::string& line : page) words += line + " ";
    return words;
  }
  void exportAs(VRExportFormatType format) {
    fillTables();
    const Report report = handleOf<Report>(this->report.document());
    report.setDisplayProgressDialog(false);
    exportTo(report, format, folder / "book.pdf");
  }
  TestFolder folder;
};

// The tests for missing records and for throwing handlers go through all four ways to run a book,
// since each of them must end a run properly on its own.
const struct {
  const char* name;
  void (*run)(PrintedBook&);
} kRuns[] = {
    {"print",
     [](PrintedBook& book) {
       book.print();
     }},
    {"pages",
     [](PrintedBook& book) {
       book.exportAs(vrEFTPortableDocFormat);
     }},
    {"records",
     [](PrintedBook& book) {
       book.exportAs(vrEFTCommaSeparatedValues);
     }},
    {"cells",
     [](PrintedBook& book) {
       book.exportAs(vrEFTExcel80);
     }},
};

}  // namespace

TEST_CASE("A client's handler shares variables with formulas, and cannot change the design") {
  PrintedBook book;
  const Report report = handleOf<Report>(book.report.document());
  // The formula declares both globals, which is how the handlers can reach them by name. With the
  // factor set to 2.5, paid becomes 5.
  book.show(book.details(),
            "WhilePrintingRecords; Global CurrencyVar paid; Global NumberVar factor; paid := 2 * factor");
  // Note comes from the client alone; no formula mentions it.
  report.AddReportVariable(vrRVString, "Note");

  std::vector<std::string> answers;
  const auto before = report.onBeforeFormatPage([&](int32_t) {
    // failureOf gives an empty text for a call that succeeds. The list is built anew for each
    // page, and the expected one below has the same order: a name in another letter case works, a
    // text for a number is invalid, an unknown name is reported, a long text is taken, and a new
    // group or a second printing is refused.
    answers = {
        failureOf([&] { report.SetReportVariableValue("FACTOR", 2.5); }),
        failureOf([&] { report.SetReportVariableValue("factor", "much"); }),
        failureOf([&] { report.SetReportVariableValue("none", 1); }),
        failureOf([&] { report.SetReportVariableValue("note", std::string(300, 'x')); }),
        failureOf([&] { report.AddGroup(0, {}, vrGCAnyValue, vrAscendingOrder); }),
        failureOf([&] { report.PrintOut(false); }),
    };
  });
  double paid = 0;
  size_t note = 0;
  const auto after = report.onAfterFormatPage([&](int32_t) {
    // The values are fetched here because they can be read only during the run; the same call is
    // refused after it.
    paid = report.GetReportVariableValue("paid").number();
    note = textOf(report.GetReportVariableValue("note").bstrVal).size();
  });
  book.print();
  CHECK(answers == std::vector<std::string>{"", "E_INVALIDARG", "Named report variable does not exist.", "",
                                            "E_ACCESSDENIED", "E_ACCESSDENIED"});
  CHECK(paid == 5);
  // The text of 300 characters was accepted without a failure but cut to 254.
  CHECK(note == 254);
  CHECK(failureOf([&] { report.GetReportVariableValue("paid"); }) == "E_ACCESSDENIED");
  // Unlike its value, the variable itself is still known after the run, and its name is taken in
  // any letter case.
  CHECK(failureOf([&] { report.AddReportVariable(vrRVNumber, "NOTE"); }) ==
        "Report variable already exists.");
}

TEST_CASE("What a handler counts in a variable counts on every page, beside what page headers count") {
  PrintedBook book;
  // Each group ends its page, so three groups make three pages.
  Book::options(book.footer()).newPageAfter = true;
  book.show(book.pageHeader(), "WhilePrintingRecords; Global NumberVar pages; pages := pages + 1");
  // This formula changes nothing. It declares the variable, so that the handler of the group
  // header can read and set it.
  book.show(book.details(), "WhilePrintingRecords; Global NumberVar groups; groups");
  const Report report = handleOf<Report>(book.report.document());
  const auto counting = report.Sections()["GH1"].onFormat([&](const client::Object&) {
    report.SetReportVariableValue("groups", report.GetReportVariableValue("groups").number() + 1);
  });
  double groups = 0, pages = 0, lastPage = 0;
  // Each page overwrites the results, so the values of the last page remain.
  const auto after = report.onAfterFormatPage([&](int32_t page) {
    lastPage = page;
    groups = report.GetReportVariableValue("groups").number();
    pages = report.GetReportVariableValue("pages").number();
  });
  book.print();
  CHECK(groups == 3);
  CHECK(pages == lastPage);
  CHECK(lastPage == 3);  // The empty footer of the report needs none.
}

TEST_CASE("A handler that reads a formula which counts leaves the count alone") {
  PrintedBook book;
  // Each evaluation adds one, so an extra evaluation for the handler would leave a gap in the
  // numbers printed.
  book.show(book.details(),
            book.report.addFormula("Count", "WhilePrintingRecords; NumberVar n := n + 1; ToText (n, 0)"));
  const Report report = handleOf<Report>(book.report.document());
  std::string read;
  const auto reading = report.Sections()["GH1"].onFormat([&](const client::Object&) {
    read += report.FormulaFields().GetItemByName("Count").Value().text() + " ";
  });
  book.print();
  CHECK(book.wordsOfPages() == "A a1 1 a2 2 a3 3 /A B b1 4 b2 5 b3 6 b4 7 /B C c1 8 /C ");
  // In a group header the formula has the value that the group's first record prints. The groups
  // have three, four and one records, hence 1, 4 and 8.
  CHECK(read == "1 4 8 ");
}

TEST_CASE("Formulas have no value before the first record and behind the last, also where null counts as 0") {
  KeptReport orders(3);
  const Report report = handleOf<Report>(orders.document());
  // With this option a null reads as 0. A neighbour that does not exist must stay empty all the
  // same.
  report.setConvertNullFieldToDefault(true);
  const client::FormulaFieldDefinition twice = report.FormulaFields().Add("Twice", "{O.Id} * 2");
  const client::Section details = report.Sections()["D"];
  details.AddFieldObject("{@Twice}", 0, 0);
  std::string seen;
  const client::Listening listening = details.onFormat([&](const client::Object&) {
    for (const client::Value& value : {twice.PreviousValue(), twice.Value(), twice.NextValue()})
      seen += value.vt == VT_EMPTY ? "- " : value.text() + " ";
  });
  orders.pages();
  // The three records have the values 2, 4 and 6. Each adds the previous, its own and the next
  // value: "- 2 4", "2 4 6" and "4 6 -".
  CHECK(seen == "- 2 4 2 4 6 4 6 - ");
}

TEST_CASE("A handler gets the numbers of the groups around a record, also where a page begins") {
  PrintedBook book;
  const client::Section details = handleOf<Report>(book.report.document()).Sections()["D"];
  const auto group = details.AddSpecialVarFieldObject(vrSVTGroupNumber, 0, 0);
  std::string seen;
  const client::Listening listening = details.onFormat([&](const client::Object&) {
    for (const client::Value& value : {group.PreviousValue(), group.Value(), group.NextValue()})
      seen += value.vt == VT_EMPTY ? "-" : value.text();
    seen += " ";
  });
  book.print();
  // Each of the eight records gives previous, own and next group number. The third is the last of
  // group 1 and gives "112", the fourth is the first of group 2 and gives "122", and the last has
  // nothing behind it and gives "23-".
  CHECK(seen == "-11 111 112 122 222 222 223 23- ");
}

TEST_CASE("A handler shows every second record, also of hidden details, and the design stays as it was") {
  for (const bool hidden : {false, true}) {
    CAPTURE(hidden);
    PrintedBook book;
    const Report report = handleOf<Report>(book.report.document());
    const client::Section details = report.Sections()["D"];
    details.setSuppress(hidden);
    std::string refused;
    int32_t records = 0;
    const auto hiding = details.onFormat([&](const client::Object&) {
      // The count runs on across the groups, so a1, a3, b2 and b4 are shown, as records 1, 3, 5
      // and 7. The only record of C is the eighth and is hidden. The handler must be called for
      // suppressed details as well, or it could never show them.
      details.setSuppress(++records % 2 == 0);
      // How the section looks may change for one record, but its name belongs to the design and is
      // refused.
      refused = failureOf([&] { details.setName("Other"); });
    });
    book.print();
    CHECK(book.wordsOfPages() == "A a1 a3 /A B b2 b4 /B C /C ");
    CHECK(refused == "E_ACCESSDENIED");
    // What the handler set last is gone after the run, and the value of the design is back.
    CHECK(details.Suppress() == hidden);
  }
}

TEST_CASE("A handler that changes each record alike shows what the same change of the design shows") {
  using Field = client::FieldObject;
  // Each entry changes one property and derives its value from a number, so the same number gives
  // the same change in both books.
  constexpr void (*kChanges[])(const Field&, int32_t) = {
      [](const Field& field, int32_t n) { field.setLeft(n * 3); },
      [](const Field& field, int32_t n) { field.setTop(n); },
      [](const Field& field, int32_t n) { field.setWidth(300 + n * 5); },
      [](const Field& field, int32_t n) { field.setHeight(240 + n); },
      [](const Field& field, int32_t n) { field.setSuppress(n % 2); },
      [](const Field& field, int32_t n) { field.setCanGrow(n % 2); },
      [](const Field& field, int32_t n) { field.setKeepTogether(n % 2); },
      [](const Field& field, int32_t n) { field.setHorAlignment(VRAlignment(1 + n % 4)); },
      [](const Field& field, int32_t n) { field.setTextRotationAngle(VRRotationAngle(n % 3)); },
      [](const Field& field, int32_t n) { field.setTextColor(uint32_t(n) * 9999); },
      [](const Field& field, int32_t n) { field.setBackColor(uint32_t(n) * 9999); },
      [](const Field& field, int32_t n) { field.setBottomLineStyle(VRLineStyle(1 + n % 4)); },
      [](const Field& field, int32_t n) { field.setCharacterSpacing(n / 4); },
      [](const Field& field, int32_t n) { field.setSuppressIfDuplicated(n % 2); },
      [](const Field& field, int32_t n) { field.setDecimalPlaces(int16_t(n % 4)); },
      [](const Field& field, int32_t n) { field.setNegativeType(VRNegativeType(n % 4)); },
  };
  // Each seed picks a paper height, a field, a change and a number. The two books get equal
  // contents and differ only in when the change is made.
  forEachSeed(seedsUpTo(100), [&](uint32_t seed) {
    Chance chance(seed);
    Book designed, handled;
    // The height is 6 to 14 lines, so page breaks fall in different places.
    const Size paper{11000, int32_t(6 + chance.below(9)) * Book::kLine};
    for (Book* book : {&designed, &handled}) {
      book->paper = paper;
      book->show(book->details(), "'the quick brown fox jumps over ' + {T.Item}");
      book->show(book->details(), "{T.Amount} - 3");
    }
    // The index counts from 1 and covers the field that the details already have and the two added
    // above.
    const auto which = int32_t(1 + chance.below(3)), number = int32_t(chance.below(400));
    const auto change = chance.any(kChanges);
    const auto changeIn = [&](const client::Section& section) {
      change(section.ReportObjects()[which].as<Field>(), number);
    };
    // Here the design itself changes, before anything is formatted.
    changeIn(handleOf<Report>(designed.report.document()).Sections()["D"]);
    // The saved form is taken before the handler is attached, to show after the run that nothing
    // of its changes stayed in the design.
    const std::string before = handled.report.save();
    const client::Section details = handleOf<Report>(handled.report.document()).Sections()["D"];
    // The handler makes the same change again for every record, so each record must look as in the
    // other book.
    const auto changing = details.onFormat([&](const client::Object&) { changeIn(details); });
    CHECK((handled.pixels() == designed.pixels()));
    CHECK((handled.report.save() == before));
  });
}

TEST_CASE("What a handler may set of the report leaves the run as it is") {
  PrintedBook book;
  const Report report = handleOf<Report>(book.report.document());
  const auto prompted = report.ParameterFields().Add("P", vrNumberField);
  book.show(book.footer(), "TotalPageCount");  // So pages are formatted twice.
  // Each group begins a page, which gives the total of 3 that the footers print as "3.00".
  Book::options(book.header()).newPageBefore = true;
  int32_t events = 0;
  // The text is new at each event, and the two switches alternate with the page or the event, so
  // the run meets real changes and not the same value again.
  const auto changing = [&](int32_t page) {
    const std::string text = std::to_string(++events);
    report.setReportSubject(text);
    report.setKeywordsInReport(text);
    report.setFormulaSyntax(VRFormulaSyntax(page % 2));
    report.setEnableGeneratingDataForHiddenObject(events % 2);
    prompted.setPrompt(text);
  };
  const auto before = report.onBeforeFormatPage(changing), after = report.onAfterFormatPage(changing);
  book.print();
  CHECK(book.wordsOfPages() == "A a1 a2 a3 /A 3.00 B b1 b2 b3 b4 /B 3.00 C c1 /C 3.00 ");
  // These settings belong to the report and outlast the run, unlike a section's formatting. The
  // number of events is not fixed here, since pages are formatted more than once.
  CHECK(report.ReportSubject() == std::to_string(events));
}

TEST_CASE("What is known of a group while it is formatted") {
  PrintedBook book;
  const Report report = handleOf<Report>(book.report.document());
  // The object is made before the run but answers only while the report is formatted; the last
  // check shows the refusal afterwards.
  const auto info = handleOf<client::FormattingInfo>(*makeKept<CMFormattingInfo>(book.report.document()));
  std::string pages;
  const auto before = report.onBeforeFormatPage([&](int32_t) {
    pages += info.IsStartOfGroup() ? "starts" : "-";
    pages += info.IsEndOfGroup() ? " ends" : " -";
    pages += info.IsRepeatedGroupHeader() ? " repeats" : " -";
  });
  book.print();
  // There is one page. It begins with the header of the first group, which neither ends there nor
  // is repeated.
  CHECK(pages == "starts - -");
  CHECK(failureOf([&] { info.IsStartOfGroup(); }) == "E_ACCESSDENIED");
}

TEST_CASE("Only the target of a field's mapping changes") {
  TestReport test;
  const auto data = handleOf<client::FieldMappingData>(
      *makeKept<CMFieldMappingData>(test.document(), vrStringField, "Orders", "Notes", int16_t(3)));
  data.setMappingToFieldIndex(-1);
  CHECK(data.MappingToFieldIndex() == -1);
  // The refused call must also leave the old name in place, which the next check shows.
  CHECK(failureOf([&] { data.setTableName("Lines"); }) == "E_NOTIMPL");
  CHECK(data.TableName() == "Orders");
}

TEST_CASE("A handler, asked once, cancels a report without records, which is no failure") {
  for (const auto& [name, run] : kRuns)
    for (const bool cancels : {false, true}) {
      CAPTURE(name);
      CAPTURE(cancels);
      // An empty list gives a book whose tables have no records, which is what raises the event.
      PrintedBook book(std::vector<std::string>{});
      book.show(book.pageFooter(), "TotalPageCount");  // So pages are formatted twice.
      int32_t asked = 0;
      const Report report = handleOf<Report>(book.report.document());
      const auto cancelling = report.onNoData([&](bool& cancel) {
        ++asked;
        cancel = cancels;
      });
      // A cancelled run returns to its caller like a completed one. Only the progress and the
      // missing file tell them apart.
      CHECK(failureOf([&] { run(book); }) == "");
      // The handler is asked once for the run, not once for each pass over the pages.
      CHECK(asked == 1);
      CHECK(report.PrintingStatus().Progress() == (cancels ? vrPrintingCancelled : vrPrintingCompleted));
      CHECK(fileExists(book.folder / "book.pdf") == !cancels);
    }
}

TEST_CASE("A report without records that a handler cancelled at first has all its pages later") {
  PrintedBook book(std::vector<std::string>{});
  book.show(book.pageFooter(), "ToText (PageNumber, 0) + '/' + ToText (TotalPageCount, 0)");
  RDSection& end = book.section(AreaKind::Report, false);
  book.show(end, "'end'");
  // The report footer moves to a second page, so the later answer has a page that the cancelled
  // one lacked.
  book.options(end).newPageBefore = true;
  book.fillTables();
  const Report report = handleOf<Report>(book.report.document());
  bool cancels = true;
  // The handler reads the variable at each call, so changing it below changes the next answer
  // without a new handler.
  const auto listening = report.onNoData([&](bool& cancel) { cancel = cancels; });
  client::PageSource viewer(report.get());
  // Cancelling leaves page 1 without words. The viewer must not keep that result: the same viewer
  // is asked again below and has to format the report anew.
  CHECK(wordsOn(viewer.GetPage({}, 1).sections) == "");
  cancels = false;
  CHECK(viewer.GetLastPageNumber({}) == 2);
  CHECK(wordsOn(viewer.GetPage({}, 2).sections) == "end 2/2");
}

TEST_CASE("What a handler throws ends the run, and reaches its caller") {
  struct Stop {};
  struct Silent : std::exception {
    const char* what() const noexcept override { return ""; }
  };
  // The four cases are a standard exception, a client's failure with a code, a type that is no
  // std::exception, and an exception whose text is empty.
  const std::function<void()> kThrows[] = {
      [] { throw std::runtime_error("The stock is empty."); },
      [] { throw client::Failure(E_ACCESSDENIED, "The stock is empty."); },
      [] { throw Stop(); },
      [] { throw Silent(); },
  };
  for (const auto& [name, run] : kRuns)
    for (const auto& thrown : kThrows) {
      CAPTURE(name);
      PrintedBook book;
      const Report report = handleOf<Report>(book.report.document());
      int32_t printed = 0, heard = 0;
      const client::Section details = report.Sections()["D"];
      const auto throwing = details.onFormat([&](const client::Object&) {
        // Two records pass before the third one throws, so the run ends in the middle of its work.
        if (++printed == 3) thrown();
      });
      // This second handler of the same section also hears the third record, so what the first one
      // throws is held back until the others have been called.
      const auto listening = details.onFormat([&](const client::Object&) { ++heard; });
      std::string caught;
      // Stop and Silent carry no text, so catching them by type proves that the thrown object
      // itself arrived. Silent has to be caught before std::exception, its base. If nothing is
      // thrown, the text stays empty and the check fails.
      try {
        run(book);
      } catch (const Stop&) {
        caught = "The stock is empty.";
      } catch (const Silent&) {
        caught = "The stock is empty.";
      } catch (const std::exception& e) {
        caught = e.what();
      }
      CHECK(caught == "The stock is empty.");
      CHECK(printed == 3);
      CHECK(heard == 3);
      CHECK(report.PrintingStatus().Progress() == vrPrintingFailed);
      CHECK(!fileExists(book.folder / "book.pdf"));
      // Once the failed run is over, the report accepts changes again.
      CHECK(failureOf([&] { details.setSuppress(false); }) == "");
    }
}

TEST_CASE("A handler may let go of the report's last reference") {
  const TestFolder folder;
  // The report returned by ordersReport is a temporary that is gone after this statement, which
  // leaves the handle with the last reference.
  Report report = handleOf<Report>(ordersReport(folder / "orders", 5).document());
  report.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", folder / "orders.pdf");
  report.setDisplayProgressDialog(false);
  // A bare pointer holds no reference, so the printing itself has to keep the report alive until
  // it returns. It must not be used after that.
  IReport* const raw = report.get();
  int32_t pages = 0;
  client::Listening listening = report.onBeforeFormatPage([&](int32_t) {
    ++pages;
    // The handler drops the report and then its own registration while it is still being called.
    // Both variables are captured by reference and belong to the test, so assigning to them here
    // is valid.
    report = {};
    listening = {};
  });
  const Variant none = Variant::missing();
  CHECK(raw->PrintOut(Variant(false), none, none, none, none) == S_OK);
  // Having let go of its registration on the first page, the handler is not called again.
  CHECK(pages == 1);
}
