// How a viewer shows a report: requests, and what its sink is told.
#include <filesystem>

#include "automation/pages/view_text.h"
#include "client/ParameterValue.h"
#include "client/ParameterValueInfo.h"
#include "client/ParameterValueInfos.h"
#include "client/ParameterValues.h"
#include "dialogs/sql-log-on.h"
#include "framework/document/summary_info.h"
#include "model/IVantrelReportSource.h"
#include "model/IVantrelReportSourceEx2.h"
#include "model/IVantrelReportTitle.h"
#include "model/IVantrelViewerOutput.h"
#include "model/IVantrelViewerSink.h"
#include "model/IVantrelViewerWindowOutput.h"
#include "olap/cubes/cube_info.h"
#include "olap/grid/olap_grid_definition.h"
#include "olap/grid/olap_grid_object.h"
#include "output/export/translator.h"
#include "output/formatting/subreport/customers.h"
#include "output/print/viewed.h"
#include "platform/com/connection.h"
#include "platform/com/object.h"
#include "platform/window/script.h"
#include "support/handles.h"
#include "support/olap_grid.h"

using namespace vr;

namespace {

// Notes what it is told: "started, 2: 3, finished"; of a page its words.
class NotingSink : public Parts<CCmdTarget, IVantrelViewerSink> {
 public:
  NotingSink() { Keep(); }
  // Empties the notes, so that each check sees only what was told since the last one.
  std::string take() { return std::exchange(notes_, ""); }
  HRESULT RequestStarted(int32_t) override { return note("started"); }
  HRESULT RequestFinished(int32_t, int32_t) override { return note("finished"); }
  // The kind decides how the values are read: 1 is a page as a stream, 2 and 5 are numbers, 3 is
  // an array with a group path, and 4 is a failure whose message comes in `second`.
  HRESULT TakeResult(VARIANT kind, VARIANT value, VARIANT second) override {
    std::string text = std::to_string(kind.lVal) + ": ";
    if (kind.lVal == 1) text += wordsOfStream(value);
    if (kind.lVal == 2 || kind.lVal == 5) text += std::to_string(value.lVal);
    if (kind.lVal == 3) {
      QMArray<int32_t> path;
      CHECK(VariantToSafeArray(value, path) == S_OK);
      for (int32_t number : path) text += "/" + std::to_string(number);
    }
    if (kind.lVal == 4) text += VariantToString(second);
    return note(text);
  }

 private:
  HRESULT note(const std::string& text) {
    notes_ += (notes_.empty() ? "" : ", ") + text;
    return S_OK;
  }
  std::string notes_;
};

// A viewed report with five lines to a page and a sink connected to its source. The cookie from
// the connection is the number by which requests name the sink.
template <class Report>
struct Shown : Viewed<Report> {
  template <class... A>
  explicit Shown(A&&... a) : Viewed<Report>(std::forward<A>(a)...) {
    this->setUp(5);
    RDReportDocument& document = this->report.document();
    REQUIRE(document.ExternalQueryInterface(IVantrelReportSourceEx2::iid, source.outVoid()) == S_OK);
    REQUIRE(advise(source.get(), IVantrelViewerSink::iid, static_cast<IVantrelViewerSink*>(&sink), &cookie) ==
            S_OK);
  }
  // Disconnects in the body of the destructor, while sink and source still exist; the members are
  // destroyed only afterwards.
  ~Shown() { CHECK(unadvise(source.get(), IVantrelViewerSink::iid, cookie) == S_OK); }

  NotingSink sink;
  ComPtr<IVantrelReportSourceEx2> source;
  uint32_t cookie = 0;
};

const Variant kNone;

}  // namespace

TEST_CASE("A viewer's sink has the result before the request returns") {
  Shown<Book> book;
  const int32_t sink = int32_t(book.cookie);
  IVantrelReportSourceEx2& source = *book.source;
  // "1" and "2" are group paths counted from 0, so they name B and C.
  const Bstr none, second("1"), text("b3"), missing("z"), group("2"), formula("{T.Item} = 'c1'");
  // A null string for the view stands for the whole report.
  const BSTR whole = nullptr;
  const struct {
    const char* told;
    std::function<HRESULT()> request;
  } cases[] = {
      {"1: B b1 b2 b3 b4",
       [&] {
         return source.GetPage(sink, whole, whole, whole, kNone, 2, kNone);
       }},
      {"1: /B",
       [&] {
         // In B's own view the header and four records fill page 1, which leaves the footer for
         // page 2.
         return source.GetPage(sink, second.get(), whole, whole, kNone, 2, kNone);
       }},
      {"2: 3",
       [&] {
         return source.GetLastPageNumber(sink, whole, whole, whole, kNone, kNone);
       }},
      {"2: 3",
       [&] {
         // Group C begins on page 3 of the whole report.
         return source.FindGroup(sink, whole, whole, whole, kNone, group.get(), kNone);
       }},
      {"2: 2",
       [&] {
         return source.FindText(sink, whole, whole, whole, kNone, 1, 0, text.get(), vrForward, kNone);
       }},
      {"4: The text cannot be found in the report.",
       [&] {
         // A text that is not found is no failed call: the request returns S_OK, and the sink gets
         // the message as kind 4.
         return source.FindText(sink, whole, whole, whole, kNone, 1, 0, missing.get(), vrForward, kNone);
       }},
      {"5: 3",
       [&] {
         // Looks for a record by a formula instead of a text; c1 is on page 3.
         return source.Search(sink, whole, whole, whole, kNone, 1, 0, formula.get(), whole, kNone);
       }},
      {"3: /1",
       [&] {
         // The point 9, 9 on page 2 belongs to group B, so the answer is the path /1 and not a
         // page.
         return source.DrillGraph(sink, whole, whole, whole, kNone, 2, 9, 9, whole, kNone, kNone);
       }},
      {"2: 1",
       [&] {
         return source.Refresh(sink, kNone);
       }},
  };
  for (auto& c : cases) {
    CHECK(c.request() == S_OK);
    // The notes are complete as soon as the call is back, with one result between start and
    // finish.
    CHECK(book.sink.take() == "started, " + std::string(c.told) + ", finished");
  }
  // None of the calls from here on may reach the sink, which the last check confirms. A number
  // without a sink, like sink + 1 or 0, still succeeds, while wrong arguments fail before any
  // start is told.
  CHECK(source.GetPage(sink + 1, whole, whole, whole, kNone, 2, kNone) == S_OK);
  CHECK(source.GetPage(0, whole, whole, whole, kNone, 2, kNone) == S_OK);
  CHECK(source.Update(sink) == S_OK);
  CHECK(source.Cancel(sink) == S_OK);
  CHECK(source.Export(sink, whole, whole, whole, kNone, kNone, kNone) == E_NOTIMPL);
  CHECK(source.GetExportFormats(sink) == E_NOTIMPL);
  CHECK(source.GetPage(sink, whole, Bstr("x:Sub:5").get(), whole, kNone, 1, kNone) == E_INVALIDARG);
  CHECK(source.GetPage(sink, whole, whole, whole, Variant(5), 1, kNone) == DISP_E_TYPEMISMATCH);
  CHECK(book.sink.take() == "");
}

TEST_CASE("A viewer names views by texts") {
  const struct {
    const char *text, *path;
  } paths[] = {{"", ""}, {"2-1-4", "2-1-4"}, {"3--1", "3-1"}, {"7x-2", "7-2"}};
  // Reading is lenient: "3--1" skips the empty number, and of "7x" the 7 counts.
  for (auto& c : paths) CHECK(GroupPathText(GroupPathFrom(c.text).value) == c.path);
  // 4294967296 is 2 to the 32nd, one more than 32 bits hold. The path in the next line fails for
  // its many levels.
  CHECK(GroupPathFrom("4294967296").status);
  CHECK(GroupPathFrom("1-1-1-1-1-1-1-1-1-1-1-1-1-1-1-1-1-1-1-1-1-1-1-1-1-1").status);

  const struct {
    const char *text, *around;
    int32_t page, x, y;
  } views[] = {{"x:Sub:5:10-20", "", 5, 10, 20}, {":Sub:1-2:5:10-20", "1-2", 5, 10, 20}};
  // After a leading part, which may be empty, come the name, an optional group path, the page, and
  // the place as x-y. With "1-2:5" the path is 1-2 and the page 5; with "5" alone the path stays
  // empty.
  for (auto& c : views) {
    ViewContext view;
    REQUIRE(!TakeSubreportView(c.text, view));
    CHECK(view.reportName == "Sub");
    CHECK(GroupPathText(view.containingGroupPath) == c.around);
    CHECK(view.containingPage == c.page);
    CHECK(view.x == c.x);
    CHECK(view.y == c.y);
  }
  // Each text breaks off or lacks part of the place. The view must stay untouched then, which the
  // empty name shows.
  for (const char* incomplete : {"x", "x:Sub:5", "x:Sub:5:10", "x:Sub:5:10-", "x:Sub:1:5:-7"}) {
    ViewContext view;
    CHECK(TakeSubreportView(incomplete, view));
    CHECK(view.reportName == "");
  }
}

TEST_CASE("A viewer opens the subreport at a place") {
  Shown<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 2}, {"Bo", 7}});
  book.subreport->SetOnDemand(true);
  const Point place = book.subreport->GetPosition();
  // Names the subreport by page 1 and a place one line down, where Bo's record begins; hence the
  // seven orders.
  const Bstr view(":Orders:1:" + std::to_string(place.x) + "-" + std::to_string(Customers::kLine));
  CHECK(book.source->GetPage(int32_t(book.cookie), nullptr, view.get(), nullptr, kNone, 1, kNone) == S_OK);
  CHECK(book.sink.take() == "started, 1: b1 b2 b3 b4 b5 b6 b7, finished");
}

TEST_CASE("A viewer gives values for parameters") {
  Shown<Book> book;
  book.report.addParameter("Least", FieldType::Number);
  must(book.report.definition().SetSelectionFormula(*book.report.definition().GetRecordSelectionFormula(),
                                                    "{T.Amount} >= {?Least}", FLSyntax::Vantrel));
  // Without prompting, a value that is missing or wrong comes back as an answer to the sink
  // instead of a question to the user.
  book.job->parameterPrompting = false;
  const int32_t sink = int32_t(book.cookie);
  // Packs one value the way a viewer passes it: the value into a list, the list into the entry of
  // the named parameter, and that into the list of all parameters.
  const auto infos = [](const char* name, const client::Value& given) {
    const auto value = client::ParameterValue::create();
    const auto values = client::ParameterValues::create();
    const auto info = client::ParameterValueInfo::create();
    const auto all = client::ParameterValueInfos::create();
    value.setStartValue(given);
    values.Add(value);
    info.setParameterName(name);
    info.setParameterValues(values);
    all.Add(info);
    return client::Value(all);
  };
  const auto show = [&](const VARIANT& values) {
    CHECK(book.source->GetPage(sink, nullptr, nullptr, nullptr, values, 1, kNone) == S_OK);
    return book.sink.take();
  };
  // At least 8 leaves only c1. With 7 in the next line b4 comes in as well, so the new value has
  // replaced the old one.
  CHECK(show(infos("Least", 8)) == "started, 1: C c1 /C, finished");
  CHECK(show(infos("Least", 7)) == "started, 1: B b4 /B C c1, finished");
  // The report has no parameter of this name.
  CHECK(show(infos("Most", 8)) == "started, 4: DB Error: Invalid parameter values, finished");
  // The parameter is a number, and the text "8" is not converted to one.
  CHECK(show(infos("Least", "8")).starts_with("started, 4: "));
  CHECK(show(kNone) == "started, 1: B b4 /B C c1, finished");  // as before what was refused

  // The values go with the records, so that the new ones need them again.
  CHECK(book.source->Refresh(sink, infos("Least", 8)) == S_OK);
  CHECK(book.sink.take() == "started, 2: 1, finished");
  CHECK(show(kNone) == "started, 1: C c1 /C, finished");
}

TEST_CASE("A viewer shares the report's settings, and shows its title") {
  Shown<Book> book;
  const auto output = book.source.as<IVantrelViewerOutput>();
  REQUIRE(output);
  // Switched through the viewer's interface and read from the job, which shows that there is just
  // one setting.
  CHECK(output->put_EnableParameterPrompting(VARIANT_FALSE) == S_OK);
  CHECK(!book.job->parameterPrompting);
  CHECK(book.source.as<IVantrelViewerWindowOutput>());
  CHECK(book.source.as<IVantrelReportSource>());

  book.report.document().GetSummaryInfo()->SetTitle("Orders of 2001");
  Bstr title;
  CHECK(book.source.as<IVantrelReportTitle>()->GetTitle(title.out()) == S_OK);
  CHECK(title.text() == "Orders of 2001");
}

TEST_CASE("Who cancels the log-on to a cube keeps what its grid shows") {
  const Star star;
  Shown<Book> book;
  // In the report header the grid is on page 1, the only page that the viewer asks for here.
  RDSection& header = *book.report.definition().GetSection(AreaKind::Report, 0);
  RDOlapGridObject& grid =
      addOlapGrid(header, star, {.rows = {{"Region", 1, 1}}, .columns = {{"Date", 1, 1}}});
  const auto firstPage = [&] {
    CHECK(book.source->GetPage(int32_t(book.cookie), nullptr, nullptr, nullptr, kNone, 1, kNone) == S_OK);
    return book.sink.take();
  };
  const std::string shown = firstPage();
  CHECK(shown.find("Region") != std::string::npos);

  // As a report that was opened with its data, when the server wants a password.
  RDOlapCubeInfo& cube = *grid.GetDefinition().GetCubeInfo();
  // Clear would take the texts along, so they are saved first and put back: the cube then has its
  // texts but must be reached anew for its data.
  const OlapCubeTexts texts = cube.GetTexts();
  cube.Clear();
  cube.SetTexts(texts);
  // With the database gone, the refresh cannot get the data again by itself.
  std::filesystem::remove(star.folder / "shop.db");
  // The press is queued before the refresh, because the dialog comes up within that call and
  // nothing after it would run until the dialog is closed.
  DialogScript(logOnDialog::kTemplate).press(IDCANCEL).queue();
  CHECK(book.source->Refresh(int32_t(book.cookie), kNone) == S_OK);
  CHECK(book.sink.take().starts_with("started, 4: "));
  // The refresh failed with a message, yet the page must show the same words as before it.
  CHECK(firstPage() == shown);
  CHECK(DialogScript::failures() == "");
}
