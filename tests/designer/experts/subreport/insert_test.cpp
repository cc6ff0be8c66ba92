// Insert Subreport, over a real database: the subreport prints what belongs to each customer.
#include <filesystem>

#include "designer/database/environment/host_object.h"
#include "designer/experts/report_expert_info.h"
#include "designer/experts/subreport/insert_sheet.h"
#include "dialogs/format-pages.h"
#include "dialogs/insert-subreport.h"
#include "dialogs/report-expert.h"
#include "dialogs/subreport-links.h"
#include "linked_report.h"
#include "output/print/pdf_pages.h"
#include "platform/com/object.h"
#include "platform/com/safe_array.h"
#include "platform/window/tab.h"
#include "report/bands/layout_edits.h"
#include "report/commands/fields/formula_commands.h"
#include "report/document/report_template.h"
#include "report/objects/field_object.h"
#include "report/text/text_object.h"
#include "support/orders_database.h"
#include "support/stage.h"
#include "text_ids.h"

using namespace vr;

namespace {

// clang-format off
// clang-format on

Kept<RDReportDocument> reportOver(const std::string& database, const char* table,
                                  std::initializer_list<const char*> shown) {
  // The tables are added before any field is looked up, because FindFieldByName can only find
  // fields of tables that the report has.
  Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  REQUIRE(document->OnNewDocument());
  RDReportDefinition& report = *document->GetReportDefinition();
  addOrdersTables(report.GetDatabaseDefinition(), {database}, {table});
  RDSection& details = *report.GetSection(AreaKind::Detail);
  LogicalFont* font = report.GetFontManager()->GetFont({.face = "Arial", .size = 180});
  // The section is made as high as the objects that follow, 240, before they are inserted.
  SetSectionHeight(report, details, 240, true);
  // Each field is 2000 wide and the next starts 2100 further on, which leaves a gap of 100: the
  // first covers 0 to 2000, the second 2100 to 4100.
  for (int32_t left = 0; const char* name : shown) {
    RDFieldDefinition* field = nullptr;
    checkOrders(report.GetFieldManager().FindFieldByName(name, field));
    InsertObject(report, std::make_unique<RDFieldObject>(&details, field, font, Color{}, nullptr), details,
                 {left, 0, left + 2000, 240});
    left += 2100;
  }
  return document;
}

void addText(RDSection& section, const char* text) {
  RDReportDefinition& report = *section.GetReportDefinition();
  SetSectionHeight(report, section, 240, true);
  InsertObject(report,
               RDTextObject::CreateWithText(&section, text,
                                            report.GetFontManager()->GetFont({.face = "Arial", .size = 180})),
               section, {0, 0, 2000, 240});
}

// The report that the subreports are put into, over a database with generated rows. The paths are
// declared before the connection, which opens the database by one of them, and the report is built
// in the constructor's body, when the tables have been filled.
struct Customers : TestFolder {
  const std::string database = *this / "orders.db", file = *this / "orders.rpt";
  SqliteDatabase rows{database};
  Kept<RDReportDocument> document;

  Customers() {
    generateOrders(rows, 60);
    document = reportOver(database, "Customers", {"Customers.Name"});
    // Building the report marks it as changed. The mark is cleared, because everything() includes
    // it and could not show a later change otherwise.
    document->SetModified(false);
  }
  RDReportDefinition& report() const { return *document->GetReportDefinition(); }
  RDSection& details() const { return *report().GetSection(AreaKind::Detail); }

  // Writes the report that the tests import. "Begin" and "End" stand in its page header and
  // footer, so a printout shows where each copy of the subreport starts and stops. The document
  // itself is let go at the end, and only the file remains.
  void writeOrders(const std::string& selection = "") const {
    Kept<RDReportDocument> orders = reportOver(database, "Orders", {"Orders.Id"});
    RDReportDefinition& design = *orders->GetReportDefinition();
    addText(*design.GetPageAreaPair()->GetArea(true).GetSections()[0], "Begin");
    addText(*design.GetPageAreaPair()->GetArea(false).GetSections()[0], "End");
    checkOrders(
        design.SetSelectionFormula(*design.GetRecordSelectionFormula(), selection, FLSyntax::Vantrel));
    checkOrders(orders->SaveToFile(file, false));
  }
  // InsertSubreport runs its dialog to the end before it returns, so the script is queued first.
  // Failures are checked last, as steps that did not go as expected are collected and not thrown.
  void insert(const DialogScript& script, const HostDesigners& host = {}) const {
    DialogScript(script).queue();
    checkOrders(InsertSubreport(nullptr, details(), {0, 240}, host));
    CHECK(DialogScript::failures() == "");
  }
  // One string for all that a cancelled dialog might leave behind: records, uses of fields, the
  // number of subreports and the mark for unsaved changes. Tests take it before and after and
  // compare.
  std::string everything() const {
    return recordsOf(report()) + usesOf(report().GetFieldManager()) +
           std::to_string(document->GetSubreportCount()) + std::to_string(document->IsModified());
  }
};

std::function<bool(CDialog&)> onSource(const DialogScript& script) {
  return onPage(script);
}
DialogScript sourcePage() {
  return DialogScript(subreportSourcePage::kTemplate);
}

}  // namespace

TEST_CASE("A subreport from a file prints the orders of each customer, also when its file has gone") {
  using enum subreportLinksPage::Id;
  Customers customers;
  // Contains an "or" on purpose. The link adds its own condition with "and", which binds more
  // tightly, so without brackets orders with a quantity below 5 would be printed for every
  // customer.
  const std::string selection = "{Orders.Quantity} < 5 or {Orders.Id} > 50";
  customers.writeOrders(selection);
  // The steps follow the user's way: the file is named on the first page, going to "Link" opens
  // it, and only then are there fields of the subreport to link to. The field picked last replaces
  // the one that the link would otherwise use.
  customers.insert(DialogScript(insertSubreportSheet::kTemplate)
                       .step("file", onSource(sourcePage()
                                                  .press(subreportSourceStep::kFromFile)
                                                  .keys(customers.file)
                                                  .step("look", looksRight("insert-subreport"))))
                       .select(insertSubreportSheet::kTabs, "Link")
                       .step("links", onPage(DialogScript(kTemplate)
                                                 .expand(kFields, "Customers")
                                                 .select(kFields, "id")
                                                 .press(kAdd)
                                                 .select(kSubreportField, "customer")))
                       .step("look", looksRight("insert-subreport-links"))
                       .press(IDOK));
  REQUIRE(customers.report().GetSubreportObjects().size() == 1);
  // Read from left to right: the field of the main report, the parameter that carries its value,
  // the field it is compared with, and then the selection formula in which the old condition is
  // bracketed.
  CHECK(LinkedReport::describe(*customers.report().GetSubreportObjects()[0]) ==
        "Customers.id > ?Pm-Customers.id = Orders.customer | (" + selection +
            ")\r\nand\r\n{Orders.customer} = {?Pm-Customers.id} |  | Pm-Customers.id");
  CHECK(customers.document->GetSubreport(0)->GetReportName() == "orders.rpt");
  const RDSubreportObject& placed = *customers.report().GetSubreportObjects()[0];
  // In 1440ths of an inch this is 6 inches by half an inch, the size given to a subreport for
  // which only a position was passed.
  CHECK(placed.GetSize() == Size{8640, 720});
  std::string undone;
  // Inserting a subreport leaves no step in the undo history.
  CHECK_FALSE(customers.document->GetUndoName(undone));

  // The file goes before the report is saved, reopened and printed, so whatever is printed must
  // come from the copy within the report.
  std::filesystem::remove(customers.file);
  checkOrders(customers.document->SaveToFile(customers / "customers.rpt", false));
  OpenReport(customers / "customers.rpt").printTo(customers / "customers.pdf");
  std::vector<std::string> lines, expected;
  for (auto& page : linesOfPdf(customers / "customers.pdf"))
    lines.insert(lines.end(), page.begin(), page.end());
  // Builds the expected lines from the database itself. Within a customer the second column sorts
  // them: the name has 0, "Begin" 1, "End" 1000, and an order its id plus 1, so that order 7 gets
  // 8 and falls between the two texts.
  for (auto& row : customers.rows.query(
           "SELECT line FROM (SELECT id AS customer, 0 AS id, name AS line FROM customers UNION ALL "
           "SELECT id, 1, 'Begin' FROM customers UNION ALL SELECT id, 1000, 'End' FROM customers UNION ALL "
           "SELECT customer, id + 1, id || '.00' FROM orders WHERE quantity < 5 OR id > 50) ORDER BY "
           "customer, id"))
    expected.push_back(row[0]);
  // Joins the lines into one string, so that a failed check shows both lists in full.
  const auto joined = [](auto& all) {
    std::string text;
    for (auto& line : all) text += line + ", ";
    return text;
  };
  CHECK(joined(lines) == joined(expected));
}

TEST_CASE("Cancel drops what was opened, and what is wrong is told and keeps the dialog open") {
  using enum insertSubreportSheet::Id;
  Customers customers;
  customers.writeOrders();
  writeFile(customers / "foreign.rpt", "no report");
  // The first 3000 bytes keep the start of a real report file, so this one fails later in reading
  // than the foreign file, and with another message.
  writeFile(customers / "cut.rpt", readFile(customers.file).substr(0, 3000));
  const std::string before = customers.everything();
  const char* cannotOpen = "Can't open report file!";
  // The messages are answered in the order in which the script below provokes them. The missing
  // file gives one, the foreign and the cut file two each, first the cause and then the general
  // one. The last two belong to a new subreport that lacks first its name and then its design.
  for (const char* message :
       {"Please specify a report file!", cannotOpen, "The file is damaged, or no report.", cannotOpen,
        "The file is damaged, or cannot be read or written.", cannotOpen, "Please specify a report name!",
        "Please use report expert to create a subreport before exiting."})
    DialogScript::answer(message, IDOK);
  // A page that refuses to be left keeps the first tab selected, even though the script has just
  // chosen the second one.
  const auto staysOnSource = [](CDialog& sheet) {
    return dynamic_cast<CTabCtrl&>(*sheet.GetDlgItem(kTabs)).GetCurSel() == 0;
  };
  const auto isOkEnabled = [](bool expected) {
    return [=](CDialog& sheet) {
      return sheet.GetDlgItem(IDOK)->IsWindowEnabled() == expected;
    };
  };
  DialogScript script(kTemplate);
  // With "from file" chosen but no file named, OK is disabled. The way to the other tab stays open
  // to the user, but ends in a message.
  script.step("file", onPage(sourcePage().press(subreportSourceStep::kFromFile))).expect(isOkEnabled(false));
  script.select(kTabs, "Link").expect(staysOnSource);
  for (const char* name : {"missing.rpt", "foreign.rpt", "cut.rpt"})
    script.step("file", onPage(sourcePage().setText(subreportSourceStep::kFile, customers / name)))
        .select(kTabs, "Link")
        .expect(staysOnSource);
  // OK depends on whether a file is named and not on whether it can be read, so it is enabled
  // although the last file was damaged.
  script.expect(isOkEnabled(true))
      .step("new", onPage(sourcePage().press(subreportSourceStep::kCreate)))
      .select(kTabs, "Link");
  script.step("name", onPage(sourcePage().setText(subreportSourceStep::kName, "Orders")))
      .select(kTabs, "Link")
      .expect(staysOnSource);
  // At last a file that opens. From here on the dialog holds a subreport and soon a link with its
  // parameter, so Cancel has something to drop.
  script
      .step("file", onPage(sourcePage()
                               .press(subreportSourceStep::kFromFile)
                               .setText(subreportSourceStep::kFile, customers.file)))
      .select(kTabs, "Link");
  script.step("links", onPage(DialogScript(subreportLinksPage::kTemplate)
                                  .expand(subreportLinksPage::kFields, "Customers")
                                  .select(subreportLinksPage::kFields, "id")
                                  .press(subreportLinksPage::kAdd)));
  customers.insert(script.press(IDCANCEL));
  CHECK(customers.everything() == before);
}

TEST_CASE("A subreport can be given up at every stage") {
  using enum subreportLinksPage::Id;
  Customers customers;
  customers.writeOrders();
  const std::string before = customers.everything();
  DialogScript script(insertSubreportSheet::kTemplate);
  // Runs the steps gathered so far and then cancels. It takes the script by reference, to see the
  // steps that are added between the calls, and works on a copy, so that the Cancel does not stay
  // in it.
  const auto givesUp = [&] {
    customers.insert(DialogScript(script).press(IDCANCEL));
    CHECK(customers.everything() == before);
  };
  givesUp();
  script.step("file", onPage(sourcePage()
                                 .press(subreportSourceStep::kFromFile)
                                 .setText(subreportSourceStep::kFile, customers.file)));
  givesUp();
  // Changing to the links opens the file, so this is the first stage at which Cancel finds a
  // subreport in the document.
  script.select(insertSubreportSheet::kTabs, "Link");
  givesUp();
  script.step("link",
              onPage(DialogScript(kTemplate).expand(kFields, "Customers").select(kFields, "id").press(kAdd)));
  givesUp();
  // Going back to the first page must not lose track of the subreport that was opened, nor of its
  // link.
  script.select(insertSubreportSheet::kTabs, "Subreport");
  givesUp();
}

TEST_CASE("Links stay with the subreport that they were made for") {
  using enum subreportLinksPage::Id;
  Customers customers;
  customers.writeOrders();
  // A copy with the same content: its fields would suit the old link just as well, so the link can
  // only be forgotten because the file is another one.
  std::filesystem::copy_file(customers.file, customers / "other.rpt");
  // Makes a step that looks at the list of links without changing it. The expected number is
  // copied into the inner lambda, which runs later.
  const auto countsLinks = [](int expected) {
    return onPage(DialogScript(kTemplate).expect([=](CDialog& page) {
      return dynamic_cast<CListBox&>(*page.GetDlgItem(kLinks)).GetCount() == expected;
    }));
  };
  customers.insert(
      DialogScript(insertSubreportSheet::kTemplate)
          .step("file", onPage(sourcePage()
                                   .press(subreportSourceStep::kFromFile)
                                   .setText(subreportSourceStep::kFile, customers.file)
                                   .check(subreportSourceStep::kOnDemand)))
          .select(insertSubreportSheet::kTabs, "Link")
          .step(
              "links",
              onPage(DialogScript(kTemplate).expand(kFields, "Customers").select(kFields, "id").press(kAdd)))
          .select(insertSubreportSheet::kTabs, "Subreport")
          .select(insertSubreportSheet::kTabs, "Link")
          .step("kept", countsLinks(1))
          .select(insertSubreportSheet::kTabs, "Subreport")
          .step("other", onPage(sourcePage().setText(subreportSourceStep::kFile, customers / "other.rpt")))
          .select(insertSubreportSheet::kTabs, "Link")
          .step("forgotten", countsLinks(0))
          .press(IDOK));
  // Two files were opened but one subreport is left, so the first was dropped when the other took
  // its place. The on-demand mark was set along with the first file and holds for the second.
  REQUIRE(customers.document->GetSubreportCount() == 1);
  CHECK(customers.document->GetSubreport(0)->GetReportName() == "other.rpt");
  CHECK(customers.report().GetSubreportObjects()[0]->IsOnDemand());
}

// ---- The designers of a host's project

namespace {

// Saves a copy of a report file, as the host's report designer does.
struct Designer final : Parts<CCmdTarget, IDispatch> {
  // An empty file name makes a designer whose saving fails.
  explicit Designer(std::string file) : file(std::move(file)) {}
  const std::string file;
  // Shared by all designers, because the test hands them over and keeps no pointer to them. A test
  // has to clear the list before it counts.
  static inline std::vector<std::string> savedTo;  // the files that were asked for

  HRESULT GetTypeInfoCount(uint32_t* count) override { return E_NOTIMPL; }
  HRESULT GetTypeInfo(uint32_t, uint32_t, ITypeInfo**) override { return E_NOTIMPL; }
  HRESULT GetIDsOfNames(const GUID&, const char16_t* const* names, uint32_t, uint32_t,
                        int32_t* ids) override {
    *ids = std::u16string_view(names[0]) == u"SaveReport" ? 1 : DISPID_UNKNOWN;
    // SaveReport is the one method on offer, under the number 1. Other names are answered as
    // unknown, in the way that COM asks for.
    return *ids == 1 ? S_OK : DISP_E_UNKNOWNNAME;
  }
  // The path is the only argument read. It is noted before the call can fail, so failed attempts
  // are in the list as well.
  HRESULT Invoke(int32_t, const GUID&, uint32_t, uint16_t, DISPPARAMS* given, VARIANT*, EXCEPINFO*,
                 uint32_t*) override {
    savedTo.push_back(Variant(given->rgvarg[0]).text());
    if (file.empty()) return E_FAIL;
    writeFile(savedTo.back(), readFile(file));
    return S_OK;
  }
};

// Packs the reports as an automation host passes them: an array of objects, each with a name and a
// designer.
HostDesigners designersOf(const std::vector<std::pair<const char*, std::string>>& reports) {
  const SAFEARRAYBOUND bound{uint32_t(reports.size()), 0};
  Variant designers;
  designers.parray = SafeArrayCreate(VT_DISPATCH, 1, &bound);
  designers.vt = VT_ARRAY | VT_DISPATCH;
  for (int32_t i = 0; auto& [name, file] : reports) {
    const ComPtr<IDispatch> designer(new Designer(file));
    const ComPtr<IDispatch> component = MakeHostObject({{"Name", name}, {"Designer", designer.get()}});
    // The array takes a reference of its own to each element, so the component lives on when the
    // local pointer lets go at the end of the pass.
    REQUIRE(SafeArrayPutElement(designers.parray, &i, component.get()) == S_OK);
    ++i;
  }
  return {designers, nullptr};
}

}  // namespace

TEST_CASE("The report of a host's designer is named after it, and leaves no file") {
  Customers customers;
  customers.writeOrders();
  Designer::savedTo.clear();
  // One answer for each press of OK: the broken designer gives the first message and leaves the
  // dialog open, so that the script can choose the other one, which gives the second.
  DialogScript::answer("Can't open report file!", IDOK);
  DialogScript::answer("Event code will not be imported.", IDOK);
  customers.insert(
      DialogScript(insertSubreportSheet::kTemplate)
          .step("fails", onPage(sourcePage().select(subreportSourceStep::kDesigners, "Broken")))
          .press(IDOK)
          .step("works", onPage(sourcePage().select(subreportSourceStep::kDesigners, "../Orders")))
          .press(IDOK),
      designersOf({{"../Orders", customers.file}, {"Broken", ""}}));
  REQUIRE(customers.document->GetSubreportCount() == 1);
  const RDReportDocument& subreport = *customers.document->GetSubreport(0);
  // The name is taken as it stands, even with a path in it, and is not turned into one for the
  // file. The import path stays empty, since the file was only there for the transfer.
  CHECK(subreport.GetReportName() == "../Orders");
  CHECK(subreport.importInfo.path.empty());
  // Both designers were asked, the failing one included, and each of the files has to be gone
  // afterwards.
  CHECK(Designer::savedTo.size() == 2);
  for (const std::string& file : Designer::savedTo) CHECK_FALSE(std::filesystem::exists(file));
}

TEST_CASE("Who imports a report with subreports hears that these stay away") {
  Customers customers;
  customers.writeOrders();
  const DialogScript fromFile =
      DialogScript(insertSubreportSheet::kTemplate)
          .step("file", onPage(sourcePage()
                                   .press(subreportSourceStep::kFromFile)
                                   .setText(subreportSourceStep::kFile, customers.file)))
          .press(IDOK);
  customers.insert(fromFile);
  // Saves the main report, which by now holds a subreport, over the file that the script names.
  // The same script then imports a report with a subreport of its own, and the message appears.
  checkOrders(customers.document->SaveToFile(customers.file, false));
  DialogScript::answer("The report's own subreports will not be imported.", IDOK);
  customers.insert(fromFile);
}

// ---- Names

TEST_CASE("A subreport gets a name that no other one has") {
  Customers customers;
  customers.writeOrders();
  // The subreport is opened but never placed, so it is dropped when the lambda returns, and its
  // name is free again for the next call. That is why the count is 0 after two imports.
  const auto import = [&](std::string name = {}) {
    UnplacedSubreport opened(*customers.document);
    checkOrders(importSubreport(*customers.document, customers.file, opened, std::move(name)));
    return opened.get()->GetReportName();
  };
  CHECK(import() == "orders.rpt");
  CHECK(import("Orders") == "Orders");
  CHECK(customers.document->GetSubreportCount() == 0);
  // With the plain name and number 01 taken, the next free one is 02.
  for (const char* name : {"orders.rpt", "orders.rpt - 01"})
    customers.document->CreateSubreport()->SetReportName(name);
  CHECK(import() == "orders.rpt - 02");
  // Fills the numbers 02 to 99, padded to two digits by hand. The search has to go on to 100,
  // which is simply one digit longer.
  for (int n = 2; n < 100; ++n)
    customers.document->CreateSubreport()->SetReportName("orders.rpt - " + std::string(n < 10 ? "0" : "") +
                                                         std::to_string(n));
  CHECK(import() == "orders.rpt - 100");
}

TEST_CASE("The hyperlink sheet opens a report file as a subreport") {
  Customers customers;
  customers.writeOrders();
  writeFile(customers / "foreign.rpt", "no report");
  {
    Kept<RDReportDocument> faulty = reportOver(customers.database, "Orders", {"Orders.Id"});
    // The text is set directly, so that a formula with an unknown field can get into the file. The
    // mistake then shows only when the report is opened.
    faulty->GetReportDefinition()->GetRecordSelectionFormula()->SetFormulaText("{Orders.Gone} = 1");
    checkOrders(faulty->SaveToFile(customers / "faulty.rpt", false, FileFormat::Current));
  }
  // In the order of the script: the foreign file comes before the faulty one. The missing file
  // needs no answer, as it only disables OK.
  DialogScript::answer("The file is damaged, or no report.", IDOK);
  DialogScript::answer("This field name is not known.", IDOK);
  const auto types = [](const std::string& path) {
    return onPage(DialogScript(hyperlinkPage::kTemplate).setText(hyperlinkPage::kText, path));
  };
  const auto isOkEnabled = [](bool expected) {
    return [=](CDialog& sheet) {
      // MFC dialogs bring their buttons up to date when they are idle, and a script leaves no such
      // pause. The message asks for the update before the state is read.
      sheet.SendMessage(WM_KICKIDLE);
      return sheet.GetDlgItem(IDOK)->IsWindowEnabled() == expected;
    };
  };
  // After each message the sheet stays open, and the next step corrects the path. Only the last OK
  // closes it.
  DialogScript(textId::formatHyperlink)
      .step("missing", types(customers / "missing.rpt"))
      .expect(isOkEnabled(false))
      .step("foreign", types(customers / "foreign.rpt"))
      .expect(isOkEnabled(true))
      .press(IDOK)
      .step("faulty", types(customers / "faulty.rpt"))
      .press(IDOK)
      .step("orders", types(customers.file))
      .press(IDOK)
      .queue();
  const std::unique_ptr<UnplacedSubreport> opened = askForSubreportFile(nullptr, *customers.document);
  CHECK(DialogScript::failures() == "");
  REQUIRE(opened);
  CHECK(opened->get()->GetReportName() == "orders.rpt");
  // The file has texts in its page header and footer, yet the report opened as a subreport has no
  // page areas.
  CHECK_FALSE(opened->get()->GetReportDefinition()->GetPageAreaPair());
}

TEST_CASE("A subreport that has gone with its object is not dropped again") {
  Customers customers;
  customers.writeOrders();
  UnplacedSubreport opened(*customers.document);
  checkOrders(importSubreport(*customers.document, customers.file, opened));
  RDReportDefinition& report = customers.report();
  // The object knows its subreport by number only. Removing the object takes the subreport along,
  // while the holder above still exists.
  RDReportObject& object =
      InsertObject(report,
                   std::make_unique<RDSubreportObject>(
                       &customers.details(), report.GetFontManager()->GetFont({.face = "Arial", .size = 180}),
                       Color{}, opened.get()->GetSubdocumentNumber()),
                   customers.details(), {0, 0, 1000, 200});
  checkOrders(RemoveObject(report, object));
  CHECK(customers.document->GetSubreportCount() == 0);
  // The holder has noticed that its subreport is gone, so it has nothing left to drop when it goes
  // out of scope.
  CHECK_FALSE(opened.get());
}

TEST_CASE("What was done in a subreport that was dropped cannot be undone any more") {
  Customers customers;
  RDReportDocument& document = *customers.document;
  const auto change = [](RDReportDocument& report) {
    checkOrders(report.SubmitCommand(std::make_unique<NewFormulaCommand>(report, "One", FormulaText{"1"})));
  };
  // This change lies below the one made in the subreport, so Undo can reach it only if the later
  // one vanished together with its document.
  change(document);
  {
    UnplacedSubreport made(document);
    // The holder takes over the new subreport and drops it at the end of the block, since no
    // object was made for it.
    made.Set(addSubreport(document).GetDocument());
    change(*made.get());
  }
  // Undoes the formula of the main report. Afterwards the history is empty and the formula is
  // gone, so nothing of the subreport was in the way.
  checkOrders(document.Undo());
  std::string name;
  CHECK_FALSE(document.GetUndoName(name));
  CHECK_FALSE(customers.report().GetFieldManager().FindFormulaFieldByName("One"));
}

// ---- With the report expert

TEST_CASE("A new subreport needs a free name and the report expert") {
  using enum subreportSourceStep::Id;
  Customers customers;
  customers.document->CreateSubreport()->SetReportName("Orders");
  DialogScript::answer("A subreport named 'Orders' already exists.", IDOK);
  // The expert's script is queued by a step right before the button that opens it, because the one
  // for the sheet is already running. It returns true so that the step counts as passed.
  const auto cancelsExpert = [](CDialog&) {
    DialogScript(reportExpert::kTemplate).press(IDCANCEL).queue();
    return true;
  };
  // The blanks before "Orders" do not make it another name, so the first press gives the message
  // and no expert. With "Mine" the expert opens, and cancelling it leads back to the page.
  customers.insert(DialogScript(insertSubreportSheet::kTemplate)
                       .step("taken", onPage(sourcePage()
                                                 .setText(kName, "  Orders")
                                                 .press(kExpert)
                                                 .setText(kName, "Mine")
                                                 .step("cancel", cancelsExpert)
                                                 .press(kExpert)))
                       .press(IDCANCEL));

  SubreportChoice choice(*customers.document, {});
  choice.name = "Mine";
  RDReportDocument& made = *addSubreport(*customers.document).GetDocument();
  // The choice gives the new report the name that was entered and then answers for it: Discard
  // removes it, and only the subreport made at the start is left.
  checkOrders(choice.TakeCreated(made));
  CHECK(made.GetReportName() == "Mine");
  CHECK(choice.GetSubreportDocument() == &made);
  choice.Discard();
  CHECK(customers.document->GetSubreportCount() == 1);
}

TEST_CASE("The report expert's page offers the sections, and can be finished when there is a subreport") {
  using enum subreportSourceStep::Id;
  Customers customers;
  customers.writeOrders();
  Stage expert("edit 5 400x250");
  // Turns the message that enables Finish into text, so that takeHeard can show what the page has
  // told the expert.
  expert.describe = [](const Msg& m) {
    return m.id == EXPERT_MSG_ENABLE_FINISH ? "finish:" + std::to_string(m.wParam) : "";
  };
  expert.open();
  ReportExpertInfo settings(customers.document.get());
  settings.subreport = std::make_unique<SubreportChoice>(*customers.document, HostDesigners());
  for (const char* name : {"Customers.Country", "Customers.Name"}) {
    RDFieldDefinition* field = nullptr;
    checkOrders(customers.report().GetFieldManager().FindFieldByName(name, field));
    settings.groups.Add(std::make_unique<GroupWizardInfo>(RDGroupOptions(field)));
  }
  const SubreportPlace& place = settings.subreportPlace;
  auto* page = new VInsertSubreportPage(&expert, settings);
  REQUIRE(page->CreateChild(&expert));
  page->ShowWindow();
  // Throws away what was reported while the page was being made, so that later answers hold only
  // what a script has caused.
  expert.takeHeard();
  // Plays a script on the source page, which is nested in this one, and returns the messages heard
  // meanwhile. The callers look at the end of that text, because the last state reported is the
  // one that holds.
  const auto inPage = [&](const DialogScript& script) {
    DialogScript(insertSubreportPage::kTemplate).step("source", onPage(script)).run(*page);
    CHECK(DialogScript::failures() == "");
    return expert.takeHeard();
  };
  CHECK(page->SendMessage(EXPERT_MSG_MAY_LEAVE) == 1);
  CHECK(inPage(DialogScript(kTemplate).press(kFromFile)).ends_with("finish:0"));
  const DialogScript choosesFile = DialogScript(kTemplate)
                                       .setText(kFile, customers.file)
                                       .select(kSection, "Group Footer #2: Customers.name");
  CHECK(inPage(choosesFile).ends_with("finish:0"));  // The report around it has no fields yet.
  // A snapshot stands for a report that already exists. It is set for one check and taken away
  // again, so that the next one has to rely on the field that is added.
  settings.snapshot = std::make_unique<ExpertReportSnapshot>();
  CHECK(inPage(choosesFile).ends_with("finish:1"));  // An existing report can do without.
  settings.snapshot = nullptr;
  RDFieldDefinition* name = nullptr;
  checkOrders(customers.report().GetFieldManager().FindFieldByName("Customers.Name", name));
  settings.AddField(*name);
  CHECK(inPage(choosesFile).ends_with("finish:1"));
  DialogScript(insertSubreportPage::kTemplate).step("look", looksRight("insert-subreport-expert")).run(*page);
  CHECK(DialogScript::failures() == "");
  // GetSection gives a position in the list of section names, so the chosen name is found by way
  // of that list.
  CHECK(place.GetSectionNames()[*place.GetSection()] == "Group Footer #2: Customers.name");
  // What was opened for its links is no longer read from the file.
  DialogScript(insertSubreportPage::kTemplate).select(insertSubreportSheet::kTabs, "Link").run(*page);
  std::filesystem::remove(customers.file);
  CHECK(page->SendMessage(EXPERT_MSG_MAY_LEAVE) == 1);
  page->DestroyWindow();
  REQUIRE(settings.subreport->GetSubreportDocument());
  CHECK(settings.subreport->GetSubreportDocument()->GetReportName() == "orders.rpt");
}

TEST_CASE("The report expert links a subreport by names") {
  LinkedReport report;
  RDSubreportObject& object = report.addSubreport("Orders");
  // The first entry can be resolved. The second names an unknown field of the subreport and the
  // third an unknown field of the report, so neither becomes a link.
  const std::vector<SubreportLinkNames> names = {
      {"Orders.Id", "Orders.Id", ""}, {"Orders.Amount", "Orders.Nothing", ""}, {"Orders.Nothing", "", ""}};
  LinkItems items;
  BuildLinkItemsFromNames(report.definition(), *object.GetSubreportDocument(), names, items);
  REQUIRE(items.size() == 1);
  // Turning the item back into names gives the entry that it was made from.
  CHECK(items[0]->CreateLinkNames() == names[0]);
  must(report.document().ConfirmAndSubmitCommand(MakeSubreportLinksCommand(
      report.document(), report.definition().GetSubreportObjects(), std::move(items))));
  CHECK(report.describe(object) ==
        "Orders.Id > ?Pm-Orders.Id = Orders.Id | {Orders.Id} = {?Pm-Orders.Id} |  | Pm-Orders.Id");

  SubreportChoice choice(report.document(), {});
  // Taking over a placed subreport reads its present name and its links, here the one made by the
  // command above.
  choice.TakePlaced(object);
  CHECK(choice.name == "Orders");
  CHECK(choice.GetLinks().items.size() == 1);
  choice.name = "All orders";
  // Finish leaves the placed subreport's name alone. The new one is written only by NamePlaced, a
  // separate call.
  choice.Finish();
  CHECK(object.GetSubreportDocument()->GetReportName() == "Orders");  // The user may still cancel.
  choice.NamePlaced();
  CHECK(object.GetSubreportDocument()->GetReportName() == "All orders");
  // This subreport was in the report before the choice was made, so Discard leaves it there,
  // unlike one that was created through the choice.
  choice.Discard();
  CHECK(report.document().GetSubreportCount() == 1);
}
