// Subreports that follow the report file from which they were made.
#include "report/document/reimport.h"

#include <fstream>

#include "files.h"
#include "platform/system/file.h"
#include "report/objects/field_object.h"
#include "report/objects/subreport_links.h"

using namespace vr;

namespace {

// Lies far before the time at which these tests save their files, so a file's report counts as
// newer than the import unless a test gives it this very date.
constexpr DateTime kLongAgo{2440000, 0};

// A main report with one subreport that claims to come from a file, which does not exist until a
// test writes it. The order of the members matters: the object belongs to the main report, so that
// report has to be made first.
struct Importing : TestFolder {
  const std::string file = *this / "lines.rpt", mainFile = *this / "orders.rpt";
  Kept<FiledReport> main = FiledReport::empty();
  RDSubreportObject& object = main->addSubreport("Lines");

  // The zero file time differs from that of a real file, so the subreport counts as changed as
  // soon as the file is there. The flag is false so that opening may import it without a request.
  Importing() { subreport().importInfo = SubreportImportInfo(file, kLongAgo, false, FILETIME{}); }

  // This and design() look the document up at every call, because a reimport may put another one
  // behind the object. A reference kept from before it could be left dangling.
  RDReportDocument& subreport() const { return *object.GetSubreportDocument(); }
  RDReportDefinition& design() const { return *subreport().GetReportDefinition(); }

  // A report that shows the country below a page header with the id, and selects by the text.
  void writeFile(std::string selection = {}, FLSyntax syntax = FLSyntax::Vantrel) const {
    Kept<FiledReport> report = FiledReport::empty();
    // This name must not reach the subreport, which keeps the one it has in the main report.
    report->SetReportName("In the file");
    showField(*report->definition().GetSection(AreaKind::Page),
              fieldOf(report->definition(), "Customers.Id"));
    showField(*report->definition().GetSection(AreaKind::Detail),
              fieldOf(report->definition(), "Customers.Country"));
    report->definition().GetRecordSelectionFormula()->SetFormulaTextAndSyntax(std::move(selection), syntax);
    must(report->DoSave(file, true));
  }

  // Ties a new text parameter of the subreport to a field of the main report. With a compared
  // field the reimport adds a clause to the selection, {field} = {?Pm-main field}; without one the
  // link only supplies the parameter.
  void link(std::string_view mainField, const char* comparedField) const {
    RDPromptingVarFieldDefinition* parameter = nullptr;
    must(design().GetFieldManager().AddParameterField("Pm-" + std::string(mainField), FieldType::String,
                                                      {.prompt = "Which?", .linkedFieldName = "Customers.Id"},
                                                      parameter));
    auto links = std::make_unique<RDSubreportPromptingVarLinkObject>();
    links->AddLink(parameter, &fieldOf(main->definition(), mainField),
                   comparedField ? &fieldOf(design(), comparedField) : nullptr);
    // The object takes over the links, and they replace those it had.
    object.SetPromptingVarLinks(std::move(links));
  }

  static std::string fieldIn(const RDSection* section) {
    REQUIRE(section);
    const RDReportObject* first = section->GetObjects()[0];
    // The cast to a reference throws if the first object is no field, so a wrong design fails the
    // test here instead of giving a wrong name.
    return dynamic_cast<const RDFieldObject&>(*first).GetFieldDefinition()->GetFormulaName();
  }
  // Tells the designs apart: the file's shows Customers.Country, the one from before the import
  // Customers.Name.
  std::string shown() const { return fieldIn(design().GetSection(AreaKind::Detail)); }
  std::string selection() const { return design().GetRecordSelectionFormula()->GetFormulaText(); }
};

}  // namespace

TEST_CASE("A subreport takes the new design of its file, and keeps its name and its links") {
  // The file's selection and the link's clause are each put in parentheses and joined by "and". A
  // selection that ends in a comment gets a line break first, or the comment would swallow the
  // closing parenthesis. One that is nothing but a comment gets no "and", as there is nothing to
  // join. Basic text gets a second assignment instead, which extends the first; an empty Basic
  // selection yields the same clause as an empty one in the other syntax.
  const struct {
    std::string inFile;
    const char* compared;
    std::string expected;
    FLSyntax syntax = FLSyntax::Vantrel;
  } cases[] = {
      {"", "Customers.Name", "({Customers.Name} = {?Pm-Customers.Country})"},
      {"{Customers.Name} <> 'x'", "Customers.Name",
       "({Customers.Name} <> 'x')\r\nand\r\n({Customers.Name} = {?Pm-Customers.Country})"},
      {"{Customers.Name} <> 'x' // all", "Customers.Name",
       "({Customers.Name} <> 'x' // all\r\n)\r\nand\r\n({Customers.Name} = {?Pm-Customers.Country})"},
      {"// all", "Customers.Name", "// all\r\n({Customers.Name} = {?Pm-Customers.Country})"},
      {"{Customers.Name} <> 'x'", nullptr, "{Customers.Name} <> 'x'"},
      {"formula = {Customers.Name} <> \"x\"", "Customers.Name",
       "formula = {Customers.Name} <> \"x\"\r\n"
       "formula = formula and {Customers.Name}={?Pm-Customers.Country}",
       FLSyntax::Basic},
      {"", "Customers.Name", "({Customers.Name} = {?Pm-Customers.Country})", FLSyntax::Basic},
  };
  for (auto& c : cases) {
    CAPTURE(c.expected);
    Importing test;
    test.writeFile(c.inFile, c.syntax);
    test.link("Customers.Country", c.compared);
    ReimportResult result;
    must(ReimportSubreport(test.object, ReimportMode::WhenOpened, result));
    CHECK((result.done && !result.linksChanged));
    CHECK(test.main->GetSubreportCount() == 1);
    CHECK(test.subreport().GetReportName() == "Lines");
    CHECK(test.shown() == "Customers.Country");
    // Subreports have no pages of their own.
    CHECK_FALSE(test.design().GetPageAreaPair());
    // What the file had in its page header is not lost: it moves to a section of the report area.
    CHECK(test.fieldIn(test.design().GetSection(AreaKind::Report, 1)) == "Customers.Id");
    CHECK(test.selection() == c.expected);
    auto& links = test.object.GetPromptingVarLinks()->GetLinks();
    REQUIRE(links.GetSize() == 1);
    // The link must point into the new design, since the parameter it had belonged to the old one.
    // The prompt below was never in the file, so it can only have been carried over.
    CHECK(links[0]->GetParameterField()->GetReportDefinition() == &test.design());
    CHECK(links[0]->GetParameterField()->settings().prompt == "Which?");
    CHECK(links[0]->GetMainReportField()->GetFormulaName() == "Customers.Country");
    // The import notes the file's time, so the same file is not imported at the next opening.
    CHECK_FALSE(NeedsReimport(test.subreport().importInfo, ReimportMode::WhenOpened));

    // A save and a new opening show that the merged selection is stored with the main report, and
    // that its clause is not added a second time.
    must(test.main->DoSave(test.mainFile, true));
    const Kept<FiledReport> reread = FiledReport::open(test.mainFile);
    REQUIRE(reread->GetSubreportCount() == 1);
    CHECK(reread->GetSubreport(0)->GetReportName() == "Lines");
    const RDReportDefinition& design = *reread->GetSubreport(0)->GetReportDefinition();
    CHECK(design.GetRecordSelectionFormula()->GetFormulaText() == c.expected);
    CHECK(design.GetFieldManager().GetParameterField(0)->settings().linkedFieldName == "Customers.Id");
  }
}

TEST_CASE("A link without its main report's field goes") {
  Importing test;
  test.writeFile();
  test.link("Customers.Country", "Customers.Name");
  // Makes the link point at nothing in the main report, as if its field had gone.
  test.object.GetPromptingVarLinks()->GetLinks()[0]->SetMainReportField(nullptr);
  ReimportResult result;
  must(ReimportSubreport(test.object, ReimportMode::OnRequest, result));
  CHECK((result.done && result.linksChanged));
  CHECK(test.object.GetPromptingVarLinks()->GetLinks().IsEmpty());
  // The clause must go with the link, or the selection would name a parameter that nothing fills.
  CHECK(test.selection() == "");
}

TEST_CASE("The old subreport stays when the new one cannot take its place") {
  // An empty code means that the failure may be any, as long as there is one.
  const struct {
    const char* what;
    std::function<void(Importing&)> prepare;
    ErrorCode code;
  } cases[] = {
      {"no file", [](Importing&) {}, error::dosError},
      {"a damaged file", [](Importing& test) { std::ofstream(test.file) << "no report"; }, error::dosError},
      {"a selection that does not compile",
       [](Importing& test) { test.writeFile("{Customers.Name} = "); },
       {}},
      {"a clause that does not compile",
       [](Importing& test) {
         test.writeFile();
         // The parameter holds text, so a clause that compares it with an amount cannot compile.
         test.link("Customers.Country", "Orders.Amount");
       },
       {}},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    Importing test;
    test.link("Customers.Country", "Customers.Name");
    c.prepare(test);
    // Clears the mark that the preparations may have left, so that a mark found at the end could
    // only come from the failed import.
    test.main->SetModified(false);
    const RDReportDocument* old = &test.subreport();
    ReimportResult result;
    const ErrorCode failure = ReimportSubreport(test.object, ReimportMode::OnRequest, result);
    CHECK(failure);
    if (c.code) CHECK(failure == c.code);
    CHECK_FALSE(result.done);
    // The same address shows that the old document was kept, not replaced by an equal one.
    CHECK(&test.subreport() == old);
    CHECK(test.main->GetSubreportCount() == 1);
    CHECK(test.shown() == "Customers.Name");
    CHECK(test.object.GetPromptingVarLinks()->GetLinks().GetSize() == 1);
    CHECK_FALSE(test.main->IsModified());
  }
}

TEST_CASE("Which subreports are imported again") {
  Importing test;
  test.writeFile();
  // The real time of the file just written, to stand for an import that is up to date.
  const FILETIME now = fileStatus(test.file)->modified;
  // Opening imports only what may be imported without a request and whose file has another time. A
  // request overrides both of these, but not a missing path, a missing file or a folder.
  const struct {
    const char* what;
    SubreportImportInfo info;
    bool whenOpened, onRequest;
  } cases[] = {
      {"a changed file", {test.file, kLongAgo, false, FILETIME{}}, true, true},
      {"an unchanged file", {test.file, kLongAgo, false, now}, false, true},
      {"only on request", {test.file, kLongAgo, true, FILETIME{}}, false, true},
      {"no path", {"", kLongAgo, false, FILETIME{}}, false, false},
      {"no file", {test.file + "x", kLongAgo, false, FILETIME{}}, false, false},
      {"a folder", {test / ".", kLongAgo, false, FILETIME{}}, false, false},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    CHECK(NeedsReimport(c.info, ReimportMode::WhenOpened) == c.whenOpened);
    CHECK(NeedsReimport(c.info, ReimportMode::OnRequest) == c.onRequest);
  }
}

TEST_CASE("A file that was only copied leaves the subreport as it is, whatever it holds") {
  for (const bool hasSubreport : {false, true}) {
    CAPTURE(hasSubreport);
    Importing test;
    const Kept<FiledReport> report = FiledReport::empty();
    if (hasSubreport) report->addSubreport("Inner");
    // The saved report gets the very date that the subreport has for its import, so by its
    // contents the file is not newer.
    report->modificationDate = kLongAgo;
    must(report->DoSave(test.file, true));
    ReimportResult result;
    // On request the import is done even though the dates are equal.
    must(ReimportSubreport(test.object, ReimportMode::OnRequest, result));
    CHECK(result.done);
    SubreportImportInfo& info = test.subreport().importInfo;
    // The import takes the date of the file's report, not that of the clock; a later comparison
    // depends on this.
    CHECK(DateTime{info.importDate, info.importTime} == kLongAgo);
    // A cleared file time looks like a copied file: the cheap check on the time says yes, and only
    // a look at the date inside shows that nothing is new.
    info.SetFileTime({});
    REQUIRE(NeedsReimport(info, ReimportMode::WhenOpened));
    must(ReimportSubreport(test.object, ReimportMode::WhenOpened, result));
    // The result still said done from the first call, so the second call has to reset it.
    CHECK_FALSE(result.done);
  }
}

TEST_CASE("Opening a report imports its changed subreports again") {
  Importing test;
  // The main report is saved before the file exists, so it stores the old design and the zero file
  // time. Neither opening saves it, so both find the subreport changed.
  must(test.main->DoSave(test.mainFile, true));
  test.writeFile();
  for (QMDoc::OpenMode mode : {QMDoc::OpenToEdit, QMDoc::OpenToRead}) {
    const Kept<FiledReport> opened = FiledReport::open(test.mainFile, mode);
    RDReportDefinition& design = *opened->GetSubreport(0)->GetReportDefinition();
    const RDReportObject* first = design.GetSection(AreaKind::Detail)->GetObjects()[0];
    CHECK(dynamic_cast<const RDFieldObject&>(*first).GetFieldDefinition()->GetFormulaName() ==
          "Customers.Country");
    CHECK(opened->GetSubreport(0)->GetReportName() == "Lines");
  }
}
