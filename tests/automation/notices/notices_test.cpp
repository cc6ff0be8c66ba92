/*
 * These tests connect listeners to report documents and check what arrives, and what a listener
 * may do while it is being told. A change made through the client classes, or a notice sent
 * directly with UpdateAllViews, reaches the hear function of a Host, which reads the notice, looks
 * at the report or tries to edit it. Some edits must be refused with E_ACCESSDENIED; others may
 * remove the very object that is being changed, after which the interrupted call has to end in an
 * orderly way. Most tests clear hear before their final checks and release handles and report
 * before the host.
 */
#include "client/Application.h"
#include "client/CrossTabGroup.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/DReport.h"
#include "client/Database.h"
#include "client/DatabaseTables.h"
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/LineObject.h"
#include "client/Report.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportLinks.h"
#include "client/SubreportObject.h"
#include "client/TextObject.h"
#include "client/VROleObject.h"
#include "host.h"
#include "model/IFormulaTextNotice.h"
#include "model/IObjectFormatNotice.h"
#include "model/IObjectSectionNotice.h"
#include "model/IRenameNotice.h"
#include "model/ISectionChangeNotice.h"
#include "platform/com/bstr.h"
#include "platform/com/error_info.h"
#include "platform/draw/bitmap.h"
#include "platform/ole/server.h"
#include "platform/storage/storage.h"
#include "platform/window/script.h"
#include "report/definition/change.h"
#include "report/objects/field_object.h"
#include "support/design_host.h"
#include "support/folder.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/report_over_table.h"
#include "support/sqlite_rows.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Gives null both for a missing notice and for one without the interface, so callers can chain
// their questions in if conditions. The status is dropped because the pointer tells as much.
template <class I>
ComPtr<I> as(IUnknown* notice) {
  ComPtr<I> found;
  if (notice) static_cast<void>(notice->QueryInterface(I::iid, (void**)found.out()));
  return found;
}

// The report is declared first because the host connects to its document while it is constructed.
// Members are destroyed in reverse, which would end the host first, so the destructor lets go of
// the report by hand.
struct Hosted {
  std::unique_ptr<TestReport> report = std::make_unique<TestReport>();
  Host host{report->document()};
  ~Hosted() { report.reset(); }
};

}  // namespace

TEST_CASE_FIXTURE(Hosted,
                  "Another printer is told to the hosts of subreports too, which have the same paper") {
  RDReportDefinition& inner = addSubreport(report->document());
  must(inner.FinishLoading());
  // This second host listens to the subreport's own document, while the fixture's host listens to
  // the main one.
  Host other(*inner.GetDocument());
  int heard = 0;
  other.hear = [&](int32_t code, IUnknown*) {
    // Counts only the code for the printer, so other notices that the change may bring do not
    // disturb the expected 1.
    heard += code == ChangePrinter;
  };
  report->definition().SetPrinter(std::make_unique<UnPrinter>(nullptr), true);
  CHECK(heard == 1);
  // The local host ends before the fixture does, so the report must be gone by now and not only in
  // the fixture's destructor.
  report.reset();
}

TEST_CASE_FIXTURE(Hosted, "A host reads what was before a change") {
  std::vector<std::string> heard;
  host.hear = [&](int32_t code, IUnknown* notice) {
    if (auto height = as<ISectionChangeNotice>(notice)) {
      int32_t before = 0;
      int16_t flag = 0;
      CHECK(height->GetPreviousHeight(nullptr) == E_POINTER);
      CHECK((height->GetPreviousHeight(&before) == S_OK && height->GetFlag(&flag) == S_OK));
      // A notice claims rich error information for its own interface and answers S_FALSE for
      // another, here that of renaming.
      CHECK(as<ISupportErrorInfo>(notice)->InterfaceSupportsErrorInfo(ISectionChangeNotice::iid) == S_OK);
      CHECK(as<ISupportErrorInfo>(notice)->InterfaceSupportsErrorInfo(IRenameNotice::iid) == S_FALSE);
      heard.push_back("height " + std::to_string(before) + " " + std::to_string(flag));
    } else if (auto text = as<IFormulaTextNotice>(notice)) {
      Bstr before;
      CHECK(text->GetOldText(before.out()) == S_OK);
      heard.push_back("text " + textOf(before.get()));
    } else if (auto move = as<IObjectSectionNotice>(notice)) {
      Rect r;
      CHECK(move->GetPreviousRectangle(&r.left, &r.top, &r.right, &r.bottom) == S_OK);
      heard.push_back("right " + std::to_string(r.right));
    } else {
      // Reached by what offers none of the three interfaces above, and by changes that bring no
      // notice at all.
      heard.push_back(std::to_string(code) + (notice ? " with a notice" : ""));
    }
  };
  RDFormulaFieldDefinition& formula = report->addFormula("Net", "");
  formula.SetFormulaTextAndSyntax("formula = 2", FLSyntax::Basic);
  RDFieldObject object;
  // The notices are built by hand, so their values are known: a height of 240 with flag 1, and a
  // rectangle whose right edge is 3.
  SectionChangeNotice height(report->details(), 240, 1);
  FieldTextNotice text(formula, "formula = «1»");
  ObjectSectionNotice move(object, nullptr, {1, 2, 3, 4}, false, 0);
  RenameNotice alert(formula, "Late");
  // Setting the formula up above may already have been heard.
  heard.clear();
  // Sends each code with its data straight to the views. The alert has data too, yet the expected
  // "2006" lacks "with a notice": the host gets only its code. ChangeSections has no data to begin
  // with.
  for (auto [code, notice] :
       std::initializer_list<std::pair<int32_t, QMChangeData*>>{{ChangeSectionHeight, &height},
                                                                {ChangeFormulaText, &text},
                                                                {ChangeObjectMoved, &move},
                                                                {ChangeAlertName, &alert},
                                                                {ChangeSections, nullptr}})
    report->document().RDReportDocument::UpdateAllViews(nullptr, code, notice);
  CHECK(heard == std::vector<std::string>{"height 240 1", "text formula = «1»", "right 3", "2006", "1028"});
  CHECK(report->document().lastFormulaSyntax == FLSyntax::Basic);
}

// Error information belongs to the thread, and a client call made from a notice could replace it.
// The failure is raised first, then a notice is sent whose listener makes a successful call, and
// the description must still be there afterwards.
TEST_CASE_FIXTURE(Hosted, "What a host calls when it hears of a change leaves a failure its words") {
  const auto client = handleOf<client::Report>(report->document());
  host.hear = [&](int32_t, IUnknown*) {
    CHECK(client.ReportTitle() == "");
  };
  static_cast<void>(raiseError(E_FAIL, {.description = "No database"}));
  report->document().RDReportDocument::UpdateAllViews(nullptr, ChangeSections);
  CHECK(takeErrorInfo().description == "No database");
}

// The data of a change lives on the stack of whoever tells of it, while a host may hold the notice
// longer. The notice must then fail cleanly, and the only thing it keeps alive is the document.
TEST_CASE_FIXTURE(Hosted, "A notice that is kept holds its document and nothing else") {
  ComPtr<ISectionChangeNotice> kept;
  host.hear = [&](int32_t, IUnknown* notice) {
    kept = as<ISectionChangeNotice>(notice);
  };
  {
    SectionChangeNotice height(report->details(), 240, 0);
    report->document().RDReportDocument::UpdateAllViews(nullptr, ChangeSectionHeight, &height);
  }
  // Lets go of the listener before the kept notice is examined.
  host.hear = nullptr;
  REQUIRE(kept);
  // Starts at a number other than 0, so the check below shows that the getter clears its answer
  // even when it fails.
  int32_t before = 5;
  CHECK(kept->GetPreviousHeight(&before) == E_UNEXPECTED);
  CHECK(before == 0);
  // The test's document counts 0 without outside holders, so the single reference is that of the
  // kept notice and goes with it.
  CHECK(report->document().RefCount() == 1);
  kept = nullptr;
  CHECK(report->document().RefCount() == 0);
}

// Runs each change five times and deletes the changed object at the first, second and up to the
// fifth notice. Wherever the deletion falls, the call must either succeed or fail with E_POINTER
// and leave the object gone.
TEST_CASE("A host deletes what it hears of, and the call that told it fails, or the object stays") {
  const TestFolder folder;
  const std::string data = folder / "t.db", picture = folder / "picture.bmp";
  SqliteDatabase(data).execute("CREATE TABLE t(a INTEGER, b VARCHAR(5))");
  writeFile(picture, writeBitmapFile(Bitmap(96, 96)));
  // Both a report and its subreport get the table, because a link needs a field on either side.
  const auto addTable = [&](const client::Report& to) {
    to.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL", data);
  };
  using Change = std::function<void()>;
  const struct {
    const char* what;
    // Prepares the object before anybody listens and returns the change itself as a function. That
    // function holds its own handle to the object, so the notices counted later come from the
    // change and not from the preparation.
    std::function<Change(const client::Section&)> make;
  } kChanges[] = {
      {"a row more",
       [](const client::Section& section) -> Change {
         return [tab = section.AddCrossTabObject(0, 0)] {
           tab.RowGroups().Add("{t.a}");
         };
       }},
      {"a row of another field",
       [](const client::Section& section) -> Change {
         return [row = section.AddCrossTabObject(0, 0).RowGroups().Add("{t.a}")] {
           row.setField("{t.b}");
         };
       }},
      {"a longer line",
       [](const client::Section& section) -> Change {
         return [line = section.AddLineObject(0, 0, 0, 100)] {
           line.setBottom(9000);
         };
       }},
      {"a higher picture",
       [&](const client::Section& section) -> Change {
         return [shown = section.AddPictureObject(picture, 0, 0)] {
           shown.setYScaling(9);
         };
       }},
      {"a link",
       [&](const client::Section& section) -> Change {
         const client::SubreportObject shown = section.AddSubreportObject("Inner", 0, 0);
         addTable(shown.OpenSubreport());
         return [shown] {
           shown.Links().Add("{t.a}", "{t.a}");
         };
       }},
  };
  for (const auto& row : kChanges)
    for (int when = 0; when < 5; ++when) {
      CAPTURE(std::string(row.what));
      CAPTURE(when);
      // Each run needs a new report, as the one before may have lost its object.
      const client::Report report = client::Application::create().NewReport();
      addTable(report);
      const client::Section footer = report.Sections()["RF"];
      const Change change = row.make(footer);
      Host host{documentOf(report.get())};
      int heard = 0;
      host.hear = [&](int32_t, IUnknown*) {
        // The counter rises with each notice but matches only once, so notices from the deletion
        // itself do not delete again. failureOf catches a refusal, which is allowed here, and
        // keeps it out of the code that sent the notice.
        if (heard++ == when) failureOf([&] { footer.DeleteObject(footer.ReportObjects()[1]); });
      };
      const std::string failure = failureOf(change);
      host.hear = nullptr;
      CHECK(heard > 0);
      // No failure means that the change went through, for instance because it sent fewer notices
      // than this run waits for. With when at 4 and only two notices, nothing is deleted.
      if (failure.empty()) continue;
      CHECK(failure == "E_POINTER");
      CHECK(footer.ReportObjects().Count() == 0);
    }
}

// Here the listener sits on the subreport's document and deletes the subreport from the main
// report, so the document that is sending the notice loses its place while it does so. Neither
// call is wrapped in failureOf: both are expected to succeed.
TEST_CASE("A host may delete a subreport that tells of a change") {
  for (const int32_t told : {ChangeSavedDataDiscarded, ChangeSubreportMoved}) {
    CAPTURE(told);
    const client::Report report = client::Application::create().NewReport();
    const client::Section footer = report.Sections()["RF"];
    const client::SubreportObject shown = footer.AddSubreportObject("Inner", 0, 0);
    Host host{documentOf(shown.OpenSubreport().get())};
    host.hear = [&](int32_t code, IUnknown*) {
      // Other codes pass untouched, so that the deletion happens exactly within the notice under
      // test.
      if (code == told) footer.DeleteObject(shown);
    };
    if (told == ChangeSubreportMoved)
      shown.setHeight(5000);
    else
      shown.OpenSubreport().DiscardSavedData();
    host.hear = nullptr;
    CHECK(footer.ReportObjects().Count() == 0);
  }
}

// While a dialog of the host is open, programs may read and save but not change the report. Once
// it is closed the notice arrives, and from there an edit is possible again.
TEST_CASE("Beside a host's dialog programs read and save, and the host edits from its notices") {
  constexpr uint16_t kProperties = 4359;
  const TestFolder folder;
  client::Report report = client::Application::create().NewReport();
  client::Section details = report.Sections()["D"];
  const int32_t height = details.Height();
  std::vector<std::string> beside, later;
  // The script is queued before the dialog exists. Its step runs while the dialog is open, and
  // IDOK then closes it so that changeSummaryInfo can return.
  DialogScript(kProperties)
      .step("go on",
            [&](CDialog&) {
              // The four attempts run in the order written. Adding a text and setting the height
              // must be refused; reading the paper size and saving must succeed, which failureOf
              // reports as "".
              beside = {failureOf([&] { details.AddTextObject("New", 0, 0); }),
                        failureOf([&] { details.setHeight(height + 100); }),
                        failureOf([&] { static_cast<void>(report.PaperSize()); }),
                        failureOf([&] { report.Save(folder / "beside.rpt"); })};
              return true;
            })
      .press(IDOK)
      .queue();
  Host host{documentOf(report.get())};
  host.hear = [&](int32_t, IUnknown*) {
    // Without this test the new height would send a notice that sets the height again, and later
    // would hold more than one entry.
    if (details.Height() != height) return;  // That was the host's own change.
    later.push_back(failureOf([&] { details.setHeight(height + 100); }));
  };
  // This opens the dialog, so the queued script runs inside this call.
  report.as<client::DReport>().changeSummaryInfo(0);
  CHECK(DialogScript::failures() == "");
  CHECK(beside == std::vector<std::string>{"E_ACCESSDENIED", "E_ACCESSDENIED", "", ""});
  CHECK(later == std::vector<std::string>{""});
  CHECK(details.Height() == height + 100);
  details = {};
  report = {};  // before its host
}

TEST_CASE("A host may delete what is being added, or take its name") {
  const TestFolder folder;
  {
    TestReport report;
    must(report.document().SaveToFile(folder / "plain.rpt", true, FileFormat::Current));
  }
  // Each row names a list, the method that adds to it and the one by which the host spoils the
  // addition. A null remove, as for ReportAlerts, means that the host adds the same thing itself
  // and so takes the name first.
  const struct {
    const char *list, *add;
    std::vector<Variant> arguments;
    const char* remove = "DeleteObject";
  } kAdditions[] = {
      {"Sections", "AddTextObject", {"New", 0, 0}},
      {"Sections", "AddFieldObject", {"{Orders.Amount}", 0, 0}},
      {"Sections", "AddBoxObject", {0, 0, 500, 500}},
      {"Sections", "AddSubreportObject", {"Inner", 0, 0}},
      {"Sections", "AddCrossTabObject", {0, 0}},
      {"FormulaFields", "Add", {"New", "{Orders.Amount}"}, "Delete"},
      {"RunningTotalFields", "Add", {"New"}, "Delete"},
      {"SQLExpressionFields", "Add", {"New", "Amount"}, "Delete"},
      {"ParameterFields", "Add", {"New", 7}, "Delete"},
      {"ReportAlerts", "Add", {"New", "Late", true, "{Orders.Amount} > 5"}, nullptr},
      {"Sections", "AddUnboundFieldObject", {7, 0, 0}},
  };
  for (auto& addition : kAdditions) {
    CAPTURE(std::string(addition.add) + " " + addition.list);
    client::Report report = client::Application::create().OpenReport(folder / "plain.rpt");
    Host host{documentOf(report.get())};
    {
      const NamedClient all(NamedClient(report.get())(addition.list));
      const bool isObject = std::string_view(addition.list) == "Sections";
      // Objects are added to a section, here the report footer, while fields and alerts are added
      // to their list directly.
      const NamedClient list = isObject ? NamedClient(all("Item", {"RF"})) : all;
      const auto add = [&] {
        const auto& a = addition.arguments;
        return a.size() == 1   ? list.call(addition.add, {a[0]})
               : a.size() == 2 ? list.call(addition.add, {a[0], a[1]})
               : a.size() == 3 ? list.call(addition.add, {a[0], a[1], a[2]})
                               : list.call(addition.add, {a[0], a[1], a[2], a[3]});
      };
      // Used only by the rows without a remove method: the host's own addition sends notices too
      // and must not start another one.
      bool heard = false;
      host.hear = [&](int32_t code, IUnknown*) {
        // Answering the removal of an object with one more deletion would begin again inside the
        // deletion, so that code is passed over. Other notices each try to delete the first
        // element, and attempts that find nothing are ignored.
        if (code == ChangeObjectRemoved || (!addition.remove && std::exchange(heard, true))) return;
        static_cast<void>(addition.remove ? list.call(addition.remove, {1}) : add());
      };
      // The caller must not get a success for something that is already gone or whose name is
      // taken.
      CHECK(failed(add()));
      host.hear = nullptr;
    }
    report = {};  // before its host
  }
}

// These notices come in the middle of a change of fields, when the report is not yet consistent.
// Reading must work, while deleting the formula or an object and changing a border must be
// refused.
TEST_CASE(
    "Who hears that a field gets its first use, or loses the last, may look but not change the report") {
  const TestFolder folder;
  {
    TestReport report;
    report.addFormula("Net", "{Orders.Amount}");
    must(report.document().SaveToFile(folder / "formula.rpt", true, FileFormat::Current));
  }
  client::Report report = client::Application::create().OpenReport(folder / "formula.rpt");
  Host host{documentOf(report.get())};
  {
    const NamedClient all(report.get()), formulas(all("FormulaFields")), formula(formulas("Item", {1}));
    const NamedClient details(NamedClient(all("Sections"))("Item", {"D"}));
    const NamedClient text(details("AddTextObject", {"Caption", 0, 0}));
    int heard = 0;
    host.hear = [&](int32_t code, IUnknown*) {
      if (code != ChangeFieldUsed && code != ChangeFieldUnused) return;
      // Proves below that the notices came at all; without it the checks in here could be skipped
      // unnoticed.
      ++heard;
      CHECK(formulas("Count").lVal == 1);
      CHECK(formulas.call("Delete", {1}) == E_ACCESSDENIED);
      CHECK(details.call("DeleteObject", {1}) == E_ACCESSDENIED);
      CHECK(text.put("LeftLineStyle", 1) == E_ACCESSDENIED);
    };
    // Goes from {Orders.Amount} to {Orders.Id} * 2, so one field can lose its last use and the
    // other gain its first within a single call.
    CHECK(formula.put("Text", "{Orders.Id} * 2") == S_OK);
    CHECK(heard > 0);
    CHECK(formula("Text").text() == "{Orders.Id} * 2");
    host.hear = nullptr;
    // The refusal lasts only as long as the notice: the same deletion succeeds now.
    CHECK(formulas.call("Delete", {1}) == S_OK);
  }
  report = {};  // before its host
}

// A command may consist of several steps and tell of each. Between them the report can be read and
// saved, but an edit, an undo or a new initialisation would disturb the steps still to come, so
// each must be refused.
TEST_CASE("Who hears of a command's steps may look and save, but not change the report before it is done") {
  client::Report report = client::Application::create().NewReport();
  RDReportDocument& document = documentOf(report.get());
  Host host{document};
  {
    const client::DReport design = report.as<client::DReport>();
    const NamedClient details(NamedClient(NamedClient(report.get())("Sections"))("Item", {"D"}));
    const NamedClient text(details("AddTextObject", {"Caption", 0, 0}));
    // The design commands take the report's own objects and not client handles, so the text just
    // added is fetched from the definition.
    RDReportObject* const object =
        document.GetReportDefinition()->GetSection(AreaKind::Detail)->GetObjects()[0];
    const auto stream = ComPtr<IDispatch>(report.get()).as<IPersistStreamInit>();
    // The order matters, since all rows work on the same text: undo needs the change of font
    // before it, redo needs the undo, and deletion comes last because it takes the object away.
    const struct {
      const char* name;
      std::function<void()> run;
    } kChanges[] = {
        {"a font",
         [&] {
           design.changeMultipleObjectFontSize(selected({object}), 30);
         }},
        {"undo",
         [&] {
           design.performUndo();
         }},
        {"redo",
         [&] {
           design.performRedo();
         }},
        {"a style",
         [&] {
           report.setReportFormatStyle(vrRFStandardStyle);
         }},
        {"deletion",
         [&] {
           design.deleteReportObjects(selected({object}));
         }},
    };
    for (auto& change : kChanges) {
      CAPTURE(std::string(change.name));
      int heard = 0;
      host.hear = [&](int32_t, IUnknown*) {
        ++heard;
        CHECK(details("Height").vt == VT_I4);
        // Saving goes to a stream in memory, and false leaves the report marked as changed, so
        // looking at it this way alters nothing.
        CHECK(stream->Save(CreateStreamInMemory().get(), false) == S_OK);
        CHECK(details.call("DeleteObject", {1}) == E_ACCESSDENIED);
        CHECK(text.put("LeftLineStyle", 1) == E_ACCESSDENIED);
        CHECK(failureOf([&] { design.performUndo(); }) == "E_ACCESSDENIED");
        CHECK(stream->InitNew() == E_ACCESSDENIED);
      };
      change.run();
      CHECK(heard > 0);
    }
    host.hear = nullptr;
    // Afterwards the report is open to changes again: the text is gone, and another can be added.
    CHECK(details("ReportObjects").vt == VT_DISPATCH);
    CHECK(NamedClient(details("ReportObjects"))("Count").lVal == 0);
    CHECK(details.call("AddTextObject", {"Another", 0, 0}) == S_OK);
  }
  report = {};  // before its host
}

// The formula's field is on the page when its type changes from text to number, to a database
// field and to a date. A host that draws the page from within a notice must see the old page or
// the new one, never a mixture.
TEST_CASE("Who hears that a formula gets another type sees the page as it was or as it becomes, or none") {
  const SampleDatabase file(BackEnd::Sqlite, "CREATE TABLE goods(id int); INSERT INTO goods VALUES (3)");
  client::Report report = newReportOver(file, "goods");
  report.FormulaFields().Add("Value", "'first'");
  report.Sections()["D"].AddFieldObject("{@Value}", 0, 0);
  RDReportDocument& document = documentOf(report.get());
  Host host{document};
  // Moves along with the loop: the page after one formula is the one before the next, from "first"
  // to "7.00", then "text", "3.00" and the date.
  std::string before = pagesOf(document);
  for (const auto& [text, after] :
       std::initializer_list<std::pair<const char*, std::string>>{{"7", "7.00"},
                                                                  {"'text'", "text"},
                                                                  {"{goods.id}", "3.00"},
                                                                  {"Date (2024, 1, 2)", "1/2/2024"}}) {
    CAPTURE(after);
    std::string seen;
    host.hear = [&](int32_t, IUnknown*) {
      // Drawing may fail in the middle of the change; that is the case of no page in the test's
      // name, so it counts as right.
      try {
        seen = pagesOf(document);
      } catch (...) {
        return;
      }
      CHECK((seen == before || seen == after));
    };
    report.FormulaFields()[1].setText(text);
    host.hear = nullptr;
    CHECK(pagesOf(document) == after);
    before = after;
  }
  report = {};  // before its host
}

// Each part starts a change and removes its object, alert, group or section from the first notice
// with a given code. The interrupted call must then notice the loss: mostly it answers E_POINTER,
// but a deletion that finds its work done answers S_OK.
TEST_CASE("A host may delete what is being changed or deleted") {
  const TestFolder folder;
  {
    TestReport report;
    report.addGroup(report.field("Customers.Country"));
    must(report.document().SaveToFile(folder / "group.rpt", true, FileFormat::Current));
  }
  client::Report report = client::Application::create().OpenReport(folder / "group.rpt");
  Host host{documentOf(report.get())};
  {
    const NamedClient all(report.get()), alerts(all("ReportAlerts")), sections(all("Sections"));
    const NamedClient details(sections("Item", {"D"}));
    const NamedClient alert(alerts("Add", {"Late", "Late", true, "{Orders.Amount} > 5"}));
    const NamedClient areas(all("Areas")), ofDetails(NamedClient(areas("Item", {"D"}))("Sections"));
    const auto addText = [&] {
      return NamedClient(details("AddTextObject", {"Caption", 0, 0}));
    };
    // Runs the change and, at the first notice with the code, the removal, which must succeed. It
    // returns the status of the change and checks that the code was heard, so a case cannot pass
    // merely because nothing was told.
    const auto whileHearing = [&](int32_t code, const std::function<HRESULT()>& remove, const auto& change) {
      bool heard = false;
      host.hear = [&](int32_t told, IUnknown*) {
        // The removal can send the same code again, as when a deletion is told of a deletion.
        // Marking it as heard before remove runs keeps it from calling itself.
        if (told == code && !std::exchange(heard, true)) CHECK(remove() == S_OK);
      };
      const HRESULT changed = change();
      host.hear = nullptr;
      CHECK(heard);
      return changed;
    };
    const auto deleteText = [&] {
      return details.call("DeleteObject", {1});
    };
    const auto deleteAlert = [&] {
      return alerts.call("Delete", {1});
    };
    const auto deleteGroup = [&] {
      return all.call("DeleteGroup", {1});
    };
    const auto deleteSection = [&] {
      // Deletes the second section of the area, so one must have been added before; the calls of
      // addSection between the checks restore it.
      return ofDetails.call("Delete", {2});
    };
    const auto addSection = [&] {
      return ofDetails.call("Add");
    };
    const struct {
      int32_t code;
      const char* property;
      Variant value;
    } kPuts[] = {
        {ChangeObjectMoved, "LeftLineStyle", 1},
        {ChangeSectionHeight, "Height", 5000},
        {ChangeObjectFormat, "Suppress", true},
        {ChangeObjectFormat, "LeftIndent", 5000},
    };
    for (auto& [code, property, value] : kPuts) {
      CAPTURE(property);
      const NamedClient text = addText();
      // What the interrupted call answers is left open here; what counts is that the handle knows
      // afterwards that its object is gone.
      static_cast<void>(whileHearing(code, deleteText, [&] { return text.put(property, value); }));
      CHECK(text.put(property, value) == E_POINTER);
    }
    static_cast<void>(addText());
    // The inner deletion wins and the outer one finds nothing left to delete, yet both succeed.
    CHECK(whileHearing(ChangeObjectRemoved, deleteText, deleteText) == S_OK);
    CHECK(whileHearing(ChangeAlerts, deleteAlert,
                       [&] { return alert.put("ConditionFormula", "{Orders.Amount} > 6"); }) == E_POINTER);
    CHECK(whileHearing(ChangeGroupRemoved, deleteGroup, deleteGroup) == S_OK);
    // The section removed is the one that is just being added, so its caller gets E_POINTER and
    // the area is back to one section.
    CHECK(whileHearing(ChangeSections, deleteSection, addSection) == E_POINTER);
    CHECK(addSection() == S_OK);
    CHECK(whileHearing(ChangeSectionRemoved, deleteSection, deleteSection) == S_OK);
    CHECK(addSection() == S_OK);
    CHECK(
        whileHearing(ChangeSectionHeight, deleteSection, [&] {
          return details.call("AddLineObject", {0, 9000, 500, 9000, "Db"});  // from this section to that one
        }) == E_POINTER);
    CHECK(addSection() == S_OK);
    // Suppressing the area reaches its sections in turn. Losing the second one on the way is no
    // failure, because the area that was addressed still exists.
    CHECK(whileHearing(ChangeSectionVisibility, deleteSection,
                       [&] { return NamedClient(areas("Item", {"D"})).put("Suppress", true); }) == S_OK);
    const NamedClient footer(sections("Item", {"RF"}));
    const auto deleteCrossTab = [&] {
      return footer.call("DeleteObject", {1});
    };
    for (const char* list : {"SummaryFields", "RowGroups"}) {
      CAPTURE(std::string(list));
      const NamedClient crossTab(footer("AddCrossTabObject", {0, 0}));
      CHECK(whileHearing(ChangeSectionHeight, deleteCrossTab, [&] {
              return NamedClient(crossTab(list)).call("Add", {"{Orders.Amount}"});
            }) == E_POINTER);
      CHECK(NamedClient(footer("ReportObjects"))("Count").lVal == 0);
      // Brings the footer back to no height, so that the second cross-tab has to enlarge it again
      // and the awaited code comes.
      CHECK(footer.put("Height", 0) == S_OK);
    }
    // A column's heading goes with it, and is told first.
    const NamedClient pageHeader(sections("Item", {"PH"}));
    CHECK(pageHeader.call("AddTextObject", {"Amount", 0, 0}) == S_OK);
    CHECK(details.call("AddFieldObject", {"{Orders.Amount}", 0, 0}) == S_OK);
    // The first notice concerns the heading in the page header. The host answers by deleting the
    // field in the details, the very object whose deletion is under way, and both must end well.
    CHECK(whileHearing(ChangeObjectRemoved, deleteText, deleteText) == S_OK);
    CHECK(NamedClient(pageHeader("ReportObjects"))("Count").lVal == 0);
  }
  report = {};  // before its host
}

// Two hosts share one notice. The first reads it and then deletes the object or formula that was
// changed; when the second asks the same question it must get E_UNEXPECTED and no answer taken
// from something that is gone.
TEST_CASE("Whoever hears of a change first may delete what it is about, and its notice tells nothing more") {
  client::Report report = client::Application::create().NewReport();
  Host first{documentOf(report.get())}, second{documentOf(report.get())};
  {
    const NamedClient all(report.get()), formulas(all("FormulaFields"));
    const NamedClient details(NamedClient(all("Sections"))("Item", {"D"}));
    // Asks the notice for something that depends on the changed object: the old text, the look or
    // the old place. E_NOTIMPL marks a notice of another kind and would fail both checks.
    const auto answerOf = [](IUnknown* notice) {
      Bstr before;
      int16_t variable = 0;
      Rect r;
      if (auto text = as<IFormulaTextNotice>(notice)) return text->GetOldText(before.out());
      if (auto format = as<IObjectFormatNotice>(notice)) return format->GetVariableLook(&variable);
      if (auto move = as<IObjectSectionNotice>(notice))
        return move->GetPreviousRectangle(&r.left, &r.top, &r.right, &r.bottom);
      return E_NOTIMPL;
    };
    const struct {
      int32_t code;
      const char* property;
      Variant value;
    } kChanges[] = {{ChangeObjectMoved, "Left", 100},
                    {ChangeObjectFormat, "Suppress", true},
                    {ChangeFormulaText, "Text", "2"}};
    for (auto& [code, property, value] : kChanges) {
      CAPTURE(property);
      const bool isFormula = code == ChangeFormulaText;
      const NamedClient changed(isFormula ? formulas("Add", {"Net", "1"})
                                          : details("AddTextObject", {"Net", 0, 0}));
      // Begins as a success, so the test also fails when the second host hears nothing.
      HRESULT answer = S_OK;
      first.hear = [&](int32_t told, IUnknown* notice) {
        if (told != code) return;
        CHECK(answerOf(notice) == S_OK);
        CHECK((isFormula ? formulas.call("Delete", {1}) : details.call("DeleteObject", {1})) == S_OK);
      };
      second.hear = [&](int32_t told, IUnknown* notice) {
        if (told == code) answer = answerOf(notice);
      };
      // The status is not examined, as this test is about the notice and not about the interrupted
      // call.
      static_cast<void>(changed.put(property, value));
      first.hear = second.hear = nullptr;
      CHECK(answer == E_UNEXPECTED);
    }
  }
  report = {};  // before its hosts
}

// The same rule for ordinary clients, which listen to a single object through IPropertyNotifySink
// and not to the whole document.
TEST_CASE("A client may delete an object or a section when it hears of one of its properties") {
  struct PropertySink : Parts<CCmdTarget, IPropertyNotifySink> {
    std::function<void()> hear;
    HRESULT OnChanged(int32_t) override {
      // Empties hear before it runs. The deletion can therefore not start itself again, and an
      // empty hear proves at the end that the sink was called.
      if (hear) std::exchange(hear, nullptr)();
      return S_OK;
    }
    HRESULT OnRequestEdit(int32_t) override { return S_OK; }
  };
  const client::Report report = client::Application::create().NewReport();
  const NamedClient area(NamedClient(NamedClient(report.get())("Areas"))("Item", {"D"}));
  const NamedClient sections(area("Sections")), details(sections("Item", {1}));
  const std::pair<const char*, int32_t> kChanges[] = {
      {"Left", 100}, {"LeftLineStyle", 1}, {"Suppress", 1}, {"LeftIndent", 100}, {"Height", 2000}};
  for (const auto& [property, value] : kChanges) {
    CAPTURE(std::string(property));
    const bool isSection = std::string_view(property) == "Height";
    // The height needs a section that may be deleted, so a second one is added beside the first;
    // the other properties are tried on a text.
    const NamedClient changed(isSection ? sections("Add") : details("AddTextObject", {"Net", 0, 0}));
    // The plain pointer gives access to hear, while the ComPtr below holds the reference.
    auto* const client = new PropertySink;
    const ComPtr<IPropertyNotifySink> sink(client);
    uint32_t cookie = 0;
    REQUIRE(advise(changed.get(), IPropertyNotifySink::iid, sink.get(), &cookie) == S_OK);
    client->hear = [&] {
      CHECK((isSection ? sections.call("Delete", {2}) : details.call("DeleteObject", {1})) == S_OK);
    };
    // The property belongs to something that its listener has just deleted, so the caller must
    // learn that the object is gone.
    CHECK(changed.put(property, value) == E_POINTER);
    CHECK_FALSE(client->hear);
  }
}
