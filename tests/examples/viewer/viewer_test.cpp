// The viewer over the orders report, as a user drives it.
#include <chrono>
#include <filesystem>
#include <regex>
#include <set>
#include <thread>

#include "charts/chart/chart_style.h"
#include "charts/commands/chart_commands.h"
#include "charts/maps/map_object.h"
#include "client/Application.h"
#include "client/Area.h"
#include "client/Areas.h"
#include "client/CrossTabGroup.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/ParameterValue.h"
#include "client/ParameterValueInfo.h"
#include "client/ParameterValueInfos.h"
#include "client/ParameterValues.h"
#include "client/Report.h"
#include "client/ReportAlert.h"
#include "client/ReportAlertInstance.h"
#include "client/ReportAlertInstances.h"
#include "client/ReportAlerts.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "client/viewer/found_text.h"
#include "dialogs/export.h"
#include "dialogs/parameters.h"
#include "dialogs/print.h"
#include "dialogs/sql-log-on.h"
#include "framework/print/printer.h"
#include "output/print/pdf_pages.h"
#include "output/print/viewed.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/metafile.h"
#include "platform/window/application.h"
#include "platform/window/file_dialog.h"
#include "platform/window/pointer.h"
#include "platform/window/script_run.h"
#include "platform/window/script_steps.h"
#include "platform/window/scroll.h"
#include "platform/window/standard_dialogs.h"
#include "report/bands/layout_edits.h"
#include "support/dialog_look.h"
#include "support/hosted_report.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/sample_database.h"
#include "support/stage.h"
#include "support/sums_by_group.h"
#include "viewer/cancelled.h"
#include "viewer/proposed_values.h"
#include "viewer/viewer_frame.h"

using namespace vr;
using client::PagePane;

namespace {

constexpr int kOrders = 600;

struct Orders {
  Orders() : database(folder / "orders.db") {
    generateOrders(database, kOrders);
    saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
    report = client::Application::create().OpenReport(folder / "orders.rpt");
  }
  TestFolder folder;
  SqliteDatabase database;
  client::Report report;
};

const PageContent& pageOf(CDialog& frame) {
  return frame.item<PagePane>(ViewerFrame::kPages)->GetPage();
}
std::function<bool(CDialog&)> shows(uint32_t page) {
  return [=](CDialog& frame) {
    return pageOf(frame).number == page;
  };
}
std::function<bool(CDialog&)> shows(std::string words) {
  return [=](CDialog& frame) {
    const std::string all = std::regex_replace(wordsOn(pageOf(frame).sections), std::regex(" +"), " ");
    return all.find(words) != std::string::npos;
  };
}

// The numbers of the orders on a page.
std::multiset<std::string> ordersOn(const PageContent& page) {
  std::multiset<std::string> orders;
  for (const PageSection& section : page.sections)
    if (section.kind == PageSection::Details)
      orders.insert(section.objects.at(0).lines.at(0).texts.at(0).text);
  return orders;
}

// A double click on the header of that group.
std::function<bool(CDialog&)> open(std::string group) {
  return [=](CDialog& frame) {
    const PageContent& page = pageOf(frame);
    for (const PageSection& section : page.sections)
      if (section.kind == PageSection::GroupHeader && page.groups.at(size_t(section.group)).name == group) {
        frame.item<PagePane>(ViewerFrame::kPages)->onDoubleClick(section.rect.topLeft() + Point{10, 10});
        return true;
      }
    return false;
  };
}

std::string joinedOrders(const std::string& country) {
  return " FROM orders JOIN customers ON customers.id = customer WHERE country = '" +
         std::regex_replace(country, std::regex("'"), "''") + "'";
}

// The words below the orders of a country, with what SQL counts.
std::vector<std::string> totalsOf(Orders& orders, const std::string& country) {
  const auto row = orders.database.query(
      "SELECT count(*), sum(quantity * CAST(round(price * 100) AS INTEGER))" + joinedOrders(country))[0];
  const std::string cents = row[1];
  std::string total = cents.substr(0, cents.size() - 2) + "." + cents.substr(cents.size() - 2);
  for (size_t at = total.find('.'); at > 3; at -= 3) total.insert(at - 3, ",");
  return {"All of " + country, "Orders: " + row[0], total};
}

// The buttons then show what can be done.
bool idle(CDialog& frame) {
  frame.SendMessage(WM_KICKIDLE);
  return true;
}
bool enterSearch(CDialog& frame) {
  frame.GetDlgItem(ViewerFrame::kTools)->GetDlgItem(ViewerFrame::kSearch)->SetFocus();
  return true;
}

bool closeFrame(CDialog& frame) {
  frame.SendMessage(WM_CLOSE);
  return true;
}

// The mean darkness of each square of 8 pixels, from 0 to 255.
std::vector<int> shadesOf(const Bitmap& picture) {
  constexpr int kSide = 8;
  std::vector<int> shades;
  for (int y = 0; y + kSide <= picture.height(); y += kSide)
    for (int x = 0; x + kSide <= picture.width(); x += kSide) {
      int sum = 0;
      for (int i = 0; i < kSide * kSide; ++i) {
        const uint32_t pixel = picture.row(y + i / kSide)[x + i % kSide];
        sum += 255 - int((pixel >> 16 & 255) + (pixel >> 8 & 255) + (pixel & 255)) / 3;
      }
      shades.push_back(sum / (kSide * kSide));
    }
  return shades;
}

// The share of squares in which a page of the viewer differs from the printed one, in percent.
size_t differenceInPrint(const Orders& orders, int page, const char* look) {
  orders.report.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", orders.folder / "orders.pdf");
  orders.report.setPaperSize(vrPaperA4);
  orders.report.PrintOut(false);
  const std::string number = std::to_string(page);
  outputOf({"pdftoppm", "-r", "96", "-f", number, "-l", number, "-png", "-singlefile",
            orders.folder / "orders.pdf", orders.folder / "printed"});
  const std::optional<Bitmap> printed = readPicture(readFile(orders.folder / "printed.png"));
  REQUIRE(printed);

  client::PageSource source(orders.report.get());
  const std::shared_ptr<Bitmap> shown = client::PictureOf(source.GetPage({}, page), 96);
  writeLook(*shown, look);
  writeLook(*printed, std::string(look) + "-printed");
  CHECK(std::abs(shown->width() - printed->width()) <= 1);
  CHECK(std::abs(shown->height() - printed->height()) <= 1);
  const Rect common{0, 0, std::min(shown->width(), printed->width()),
                    std::min(shown->height(), printed->height())};
  const std::vector<int> ours = shadesOf(partOf(*shown, common)), theirs = shadesOf(partOf(*printed, common));
  size_t different = 0;
  for (size_t i = 0; i < ours.size(); ++i) different += std::abs(ours[i] - theirs[i]) > 40;
  return different * 100 / ours.size();
}

}  // namespace

TEST_CASE("The viewer's page looks like the printed one") {
  CHECK(differenceInPrint(Orders(), 2, "viewer-page") < 1);
}

TEST_CASE("So does a page with a cross-tab") {
  const Orders orders;
  const client::Section header = orders.report.Sections()["RH"];
  const auto sales = header.AddCrossTabObject(200, 700);
  sales.RowGroups().Add("{Customers.Country}").setBackColor(0xF5EBE1);
  sales.ColumnGroups().Add("{Orders.Day}").setCondition(vrGCQuarterly);
  sales.SummaryFields().Add("{Orders.Quantity}");
  sales.setRowGrandTotalColor(0xC8FFFF);
  CHECK(differenceInPrint(orders, 1, "viewer-cross-tab") < 1);
}

TEST_CASE("A user turns pages, searches, and goes to groups") {
  Orders orders;
  const std::string last = orders.database.query("SELECT max(country) FROM customers")[0][0];
  client::PageSource source(orders.report.get());
  const uint32_t pages = uint32_t(source.GetLastPageNumber({}));
  const uint32_t lastGroup = uint32_t(source.FindText({}, "All of " + last, 1));
  const size_t locks = client::FindOnPage(source.GetPage({}, 1), "lock").size();
  REQUIRE(locks > 1);
  std::string presses;
  for (size_t i = 1; i < locks; ++i) presses += "{Enter}";
  ViewerFrame frame(orders.report.get());
  DialogScript(ViewerFrame::kFrame)
      .expect(shows(1))
      .select(ViewerFrame::kTools, "Next")
      .expect(shows(2))
      .select(ViewerFrame::kTools, "Last")
      .expect(shows(pages))
      .step("update the buttons", idle)
      .select(ViewerFrame::kTools, "First")
      .expect(shows(1))
      .click(ViewerFrame::kGroups, last)
      .expect(shows(last))
      .step("update the buttons", idle)
      .select(ViewerFrame::kTools, "First")
      .step("search", enterSearch)
      .keys("{Enter}")  // There is nothing to tell of no text.
      .keys("lock{Enter}" + presses)
      .expect(shows(1))  // Each press has marked another place on this page.
      .keys("{Enter}")
      .expect(shows(2))
      .step("search anew",
            [](CDialog& frame) {
              frame.GetDlgItem(ViewerFrame::kTools)->GetDlgItem(ViewerFrame::kSearch)->SetWindowText("");
              return true;
            })
      .keys("All of " + last + "{Enter}")
      .expect(shows(lastGroup))
      .keys("{Enter}")  // from the last page to the first, and so back to the only one
      .expect(shows(lastGroup))
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The window says how many pages there are as soon as that is known") {
  const Orders orders;
  const client::Report report = client::Application::create().NewReport();
  report.Database().Tables().Add("orders", {}, {}, {}, "XQSODBC.DLL", orders.folder / "orders.db");
  report.Sections()["D"].AddFieldObject("{orders.id}", 0, 0);
  ViewerFrame frame(report.get());
  std::string last;
  const auto isPage = [&last](const char* number, bool isCounted) -> std::function<bool(CDialog&)> {
    return [=, &last](CDialog& d) {
      return d.GetWindowText().ends_with(", page " + (*number ? number : last) +
                                         (isCounted ? " of " + last : ""));
    };
  };
  DialogScript(ViewerFrame::kFrame)
      .expect(isPage("1", false))
      .select(ViewerFrame::kTools, "Last")
      .step("count",
            [&](CDialog& d) {
              last = std::to_string(pageOf(d).number);
              return last != "1";
            })
      .expect(isPage("", true))
      .step("update the buttons", idle)
      .select(ViewerFrame::kTools, "First")
      .expect(isPage("1", true))
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A report begins as large as its options say, until the user zooms") {
  using Start = DBReportOptions::PreviewStart;
  const struct {
    Start start;
    bool scrollsAcross, scrollsDown;
    int zoomedIn;  // percent; 0: it depends on the window
  } kCases[] = {
      {Start::FitPage, false, false, 0},
      {Start::FitWidth, false, true, 0},
      {Start::FullSize, true, true, 125},
  };
  Orders orders;
  for (const auto& each : kCases) {
    documentOf(orders.report.get()).GetReportDefinition()->GetDatabaseDefinition().options().previewStart =
        each.start;
    ViewerFrame frame(orders.report.get());
    int before = 0;
    DialogScript(ViewerFrame::kFrame)
        .expect([&](CDialog& d) {
          const PagePane& pages = *d.item<PagePane>(ViewerFrame::kPages);
          before = pages.GetZoom();
          const auto scrolls = [&](int bar) {
            const SCROLLINFO info = pages.GetScrollInfo(bar);
            return info.max >= info.page;
          };
          return scrolls(SB_HORZ) == each.scrollsAcross && scrolls(SB_VERT) == each.scrollsDown;
        })
        .step("update the buttons", idle)
        .select(ViewerFrame::kTools, "Zoom in")
        .select(ViewerFrame::kTools, "Next")
        .expect([&](CDialog& d) {
          const int zoom = d.item<PagePane>(ViewerFrame::kPages)->GetZoom();
          return zoom > before && zoom % 25 == 0 && (!each.zoomedIn || zoom == each.zoomedIn);
        })
        .step("close", closeFrame)
        .queue();
    frame.DoModal();
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("The keys scroll the page that was clicked") {
  Orders orders;
  ViewerFrame frame(orders.report.get());
  const auto isScrolled = [](bool expected) -> std::function<bool(CDialog&)> {
    return [=](CDialog& d) {
      return (d.GetDlgItem(ViewerFrame::kPages)->GetScrollInfo(SB_VERT).pos > 0) == expected;
    };
  };
  DialogScript(ViewerFrame::kFrame)
      .step("click",
            [](CDialog& d) {
              d.item<PagePane>(ViewerFrame::kPages)->SetZoom(100);
              enterSearch(d);
              clickMouse(*d.GetDlgItem(ViewerFrame::kPages), {200, 200});
              return true;
            })
      .keys("{PageDown}")
      .expect(isScrolled(true))
      .keys("{Home}")
      .expect(isScrolled(false))
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The keys and the wheel lead through all pages") {
  constexpr int kFine = 40, kNotch = 120;
  Orders orders;
  const uint32_t last = uint32_t(client::PageSource(orders.report.get()).GetLastPageNumber({}));
  const struct {
    const char* keys;  // or the wheel, where there are none
    int wheel;
    uint32_t page;
  } kCases[] = {
      {"{PageDown}", 0, 2},    {"{Down}", 0, 3}, {"{PageUp}", 0, 2}, {"{End}", 0, last},
      {"{PageDown}", 0, last}, {"{Home}", 0, 1}, {"{PageUp}", 0, 1}, {"{Ctrl+PageDown}", 0, 2},
      {"{Ctrl+PageUp}", 0, 1}, {"", -kNotch, 2}, {"", -kFine, 2},    {"", -kFine, 2},
      {"", -kFine, 3},         {"", kNotch, 2},
  };
  ViewerFrame frame(orders.report.get());
  DialogScript script(ViewerFrame::kFrame);
  script.step("see whole pages", [](CDialog& d) {
    d.item<PagePane>(ViewerFrame::kPages)->SetZoom(PagePane::kSmallestZoom);
    return true;
  });
  for (const auto& each : kCases) {
    if (*each.keys)
      script.keys(each.keys);
    else
      script.step("wheel", [&](CDialog& d) {
        d.GetDlgItem(ViewerFrame::kPages)->SendMessage(WM_MOUSEWHEEL, uintptr_t(uint32_t(each.wheel) << 16));
        return true;
      });
    script.expect(shows(each.page));
  }
  script.step("close", closeFrame).queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A page that is larger than the window is read to its end before the next one comes") {
  Orders orders;
  ViewerFrame frame(orders.report.get());
  const auto isAt = [](uint32_t page, bool end) -> std::function<bool(CDialog&)> {
    return [=](CDialog& d) {
      const SCROLLINFO bar = d.GetDlgItem(ViewerFrame::kPages)->GetScrollInfo(SB_VERT);
      return pageOf(d).number == page && bar.pos == (end ? bar.max - int(bar.page) + 1 : 0);
    };
  };
  DialogScript(ViewerFrame::kFrame)
      .step("enlarge",
            [](CDialog& d) {
              d.item<PagePane>(ViewerFrame::kPages)->SetZoom(150);
              return true;
            })
      .keys("{PageDown}{PageDown}")
      .expect(isAt(1, true))
      .keys("{PageDown}")
      .expect(isAt(2, false))
      .keys("{PageUp}")
      .expect(isAt(1, true))
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("All commands have keys, wherever the keyboard is") {
  Orders orders;
  const std::string country = client::PageSource(orders.report.get()).GetPage({}, 1).groups.at(0).name;
  ViewerFrame frame(orders.report.get());
  int zoom = 0;
  const auto isZoomed = [&](int by) -> std::function<bool(CDialog&)> {
    return [&, by](CDialog& d) {
      return d.item<PagePane>(ViewerFrame::kPages)->GetZoom() == zoom + by;
    };
  };
  const auto isTab = [](int tab, int of) -> std::function<bool(CDialog&)> {
    return [=](CDialog& d) {
      const CTabCtrl& tabs = *d.item<CTabCtrl>(ViewerFrame::kTabs);
      return tabs.GetCurSel() == tab && tabs.GetItemCount() == of;
    };
  };
  DialogScript(ViewerFrame::kFrame)
      .keys("{Ctrl++}")
      .step("look at the zoom",
            [&](CDialog& d) {
              zoom = d.item<PagePane>(ViewerFrame::kPages)->GetZoom();
              return true;
            })
      .keys("{Ctrl+F}{Ctrl++}")
      .expect(isZoomed(25))
      .keys("{Ctrl+-}")
      .expect(isZoomed(0))
      .keys("All of{F3}")
      .expect(shows("All of " + country))
      .keys("{Ctrl+G}")
      .expect([](CDialog& d) { return !d.GetDlgItem(ViewerFrame::kGroups)->IsWindowVisible(); })
      .step("open a country", open(country))
      .expect(isTab(1, 2))
      .keys("{Ctrl+Tab}")
      .expect(isTab(0, 2))
      .keys("{Shift+Ctrl+Tab}{Ctrl+W}")
      .expect(isTab(0, 1))
      .step("expect dialogs",
            [](CDialog&) {
              DialogScript(printDialog::kTemplate).press(IDCANCEL).queue();
              DialogScript(exportDialog::kTemplate).press(IDCANCEL).queue();
              return true;
            })
      .keys("{Ctrl+P}")
      .step("wait until the dialog has gone",
            [](CDialog&) { return pumpUntil([] { return CWnd::GetFocus() != nullptr; }); })
      .keys("{Ctrl+E}")
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A search says which page it reads") {
  Orders orders;
  ViewerFrame frame(orders.report.get());
  std::set<std::string> news;
  std::optional<client::Listening> formatting;
  DialogScript(ViewerFrame::kFrame)
      .step("search",
            [&](CDialog& d) {
              formatting.emplace(orders.report.onBeforeFormatPage([&](int32_t) {
                d.SendMessage(WM_TIMER, 1);
                news.insert(d.GetDlgItem(ViewerFrame::kStatus)->GetWindowText());
              }));
              return enterSearch(d);
            })
      .keys("nowhere")
      .step("expect an answer",
            [](CDialog&) {
              DialogScript::answer("There is no \"nowhere\"", IDOK);
              return true;
            })
      .keys("{Enter}")
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
  CHECK(std::ranges::any_of(news,
                            [](const std::string& each) { return each.starts_with("Searching page 4"); }));
}

TEST_CASE("Tab leads from the pages to the groups and the boxes, and back") {
  Orders orders;
  ViewerFrame frame(orders.report.get());
  DialogScript(ViewerFrame::kFrame)
      .expect(shows(1))
      .keys("{Tab}{Down}{End}")  // The first key chooses the first group.
      .expect(shows("Sverige"))
      .keys("{Enter}")
      .expect(shows("All of Sverige"))
      .expect([](CDialog& d) { return d.item<CTabCtrl>(ViewerFrame::kTabs)->GetItemCount() == 2; })
      .keys("{Ctrl+W}{Tab}2{Enter}")
      .expect(shows(2))
      .keys("{Tab}All of Sverige{Enter}")
      .expect(shows("All of Sverige"))
      .keys("{Tab}")
      .expect([](CDialog& d) { return CWnd::GetFocus() == d.GetDlgItem(ViewerFrame::kPages); })
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A file that cannot be opened is named, with the reason") {
  const auto failureWith = [](const std::string& path) -> std::string {
    try {
      client::Application::create().OpenReport(path);
    } catch (const client::Failure& failure) {
      return failure.what();
    }
    return "";
  };
  const TestFolder folder;
  writeFile(folder / "list.rpt", "1 bicycle\n2 helmets\n");
  CHECK(failureWith(folder / "list.rpt") == "list.rpt cannot be opened. The file is damaged, or no report.");
  CHECK(failureWith(folder / "gone.rpt") == "gone.rpt cannot be opened. File not found.");
}

TEST_CASE("A report that the viewer shows can be changed and saved meanwhile") {
  const Orders orders;
  const std::string path = orders.folder / "sales.rpt";
  const client::Application application = client::Application::create();
  application.NewReport().Save(path);
  const client::Report shown = application.OpenReport(path, vrOpenReportByTempCopy);
  {
    const client::Report edited = application.OpenReport(path);
    edited.setReportTitle("Later");
    edited.Save(path);
  }
  CHECK(shown.ReportTitle() == "");
  CHECK(application.OpenReport(path).ReportTitle() == "Later");
}

TEST_CASE("A report shows at once if its parameters leave no choice") {
  const struct {
    std::vector<const char*> offered;
    int proposed;
  } kCases[] = {{{}, 0}, {{"Chain"}, 2}, {{"Chain", "Lock"}, 0}};
  for (const auto& [offered, proposed] : kCases) {
    const Orders orders;
    const auto parameters = orders.report.ParameterFields();
    parameters.Add("Least", vrNumberField).AddDefaultValue(2);
    const auto product = parameters.Add("Product", vrStringField);
    for (const char* value : offered) product.AddDefaultValue(value);
    orders.report.setRecordSelectionFormula("{Orders.quantity} > {?Least} and {Orders.product} = {?Product}");
    CAPTURE(offered.size());
    CHECK(proposedValues(orders.report).Count() == proposed);
  }
}

TEST_CASE("A click on a link opens an address at once, and a file for whoever agrees") {
  const TestFolder folder;
  const std::string page = folder / "of May.html", before = getenv("PATH");
  writeFile(page, "");
  writeFile(folder / "xdg-open", "#!/bin/sh\necho \"$1\" > '" + folder / "opened" + "'\n");
  outputOf({"chmod", "+x", folder / "xdg-open"});
  setenv("PATH", (folder.path + ":" + before).c_str(), 1);
  const std::string question = "Open \"" + page + "\"?";
  const struct {
    std::string link;
    int answer;  // 0: nobody is asked
    std::string opened;
  } kCases[] = {{"http://example.org/?q=Main Street", 0, "http://example.org/?q=Main%20Street\n"},
                {"file://" + page, IDYES, page + "\n"},
                {page, IDNO, ""}};
  const Orders orders;
  ViewerFrame frame(orders.report.get());
  DialogScript script(ViewerFrame::kFrame);
  for (const auto& each : kCases)
    script.step(each.link, [&](CDialog& d) {
      if (each.answer) DialogScript::answer(question, each.answer);
      writeFile(folder / "opened", "");
      d.item<PagePane>(ViewerFrame::kPages)->onLink(each.link);
      CHECK(readFile(folder / "opened") == each.opened);
      return true;
    });
  script.step("close", closeFrame).queue();
  frame.DoModal();
  setenv("PATH", before.c_str(), 1);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Who clicks twice on a link follows it, and opens no group beside") {
  const Orders orders;
  ViewerFrame frame(orders.report.get());
  std::string done;
  DialogScript(ViewerFrame::kFrame)
      .step("click",
            [&](CDialog& d) {
              PagePane& pages = *d.item<PagePane>(ViewerFrame::kPages);
              pages.onLink = [&](const std::string& link) {
                done += link + " ";
              };
              pages.onDoubleClick = [&](Point) {
                done += "group ";
              };
              for (const char* link : {"", "http://example.org"}) {
                constexpr Rect kAll{0, 0, 9000, 9000};
                PageContent page{{.sections = {{.rect = kAll, .objects = {{.rect = kAll, .link = link}}}}}};
                page.printable = kAll.size();
                pages.ShowPage(std::move(page));
                for (const uint32_t click : {WM_LBUTTONDOWN, WM_LBUTTONDBLCLK})
                  pages.SendMessage(click, 0, 100 << 16 | pages.GetClientRect().right / 2);
              }
              return true;
            })
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
  CHECK(done == "group http://example.org ");
}

TEST_CASE("Whoever prints into a file is asked where") {
  Orders orders;
  const std::string pdf = orders.folder / "sales.pdf";
  ViewerFrame frame(orders.report.get());
  DialogScript(ViewerFrame::kFrame)
      .step("print",
            [&](CDialog& d) {
              DialogScript(printDialog::kTemplate).press(IDOK).queue();
              DialogScript(kFileDialog).setText(CFileDialog::kName, pdf).press(IDOK).queue();
              d.SendMessage(WM_COMMAND, ViewerFrame::kPrint);
              return true;
            })
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
  CHECK(linesOfPdf(pdf).size() > 1);
}

namespace {
// Somebody closes the viewer when the second of the pages is being made. If there is no place for them any
// more, the viewer has to tell.
void closeWhilePrinting(Orders& orders, const std::string& pdf, bool hasPlace) {
  orders.report.SelectPrinter("PDF", "PDF", pdf);
  ViewerFrame frame(orders.report.get());
  std::optional<client::Listening> closing;
  DialogScript(ViewerFrame::kFrame)
      .step("print",
            [&](CDialog& d) {
              closing.emplace(orders.report.onBeforeFormatPage([&](int32_t page) {
                if (page != 2) return;
                if (!hasPlace) std::filesystem::create_directories(pdf + "/in its place");
                d.SendMessage(WM_CLOSE);
              }));
              DialogScript(printDialog::kTemplate).press(IDOK).queue();
              if (!hasPlace) DialogScript::answer("Access denied.", IDOK);
              d.SendMessage(WM_COMMAND, ViewerFrame::kPrint);
              return true;
            })
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}
}  // namespace

TEST_CASE("Who closes the viewer while it prints gets all pages") {
  Orders orders;
  const std::string pdf = orders.folder / "orders.pdf";
  closeWhilePrinting(orders, pdf, /*hasPlace=*/true);
  CHECK(int32_t(linesOfPdf(pdf).size()) == client::PageSource(orders.report.get()).GetLastPageNumber({}));
}

TEST_CASE("Who closes the viewer while it prints reads that the pages cannot be written") {
  Orders orders;
  const std::string pdf = orders.folder / "orders.pdf";
  closeWhilePrinting(orders, pdf, /*hasPlace=*/false);
}

TEST_CASE("Who cancels a search keeps the report's records") {
  constexpr HRESULT kCancelled = HRESULT(0x80043B05);
  Orders orders;
  orders.report.ParameterFields().Add("Unused", vrStringField);  // Nobody is asked for its value.
  orders.report.ReadRecords();
  CHECK(wasCancelled(orders.report, client::Failure(kCancelled, "User cancelled.")));
  CHECK(orders.report.HasSavedData());
}

TEST_CASE("Who cancels an export or a search keeps the records, also where a subreport has none") {
  constexpr HRESULT kCancelled = HRESULT(0x80043B05);
  Orders orders;
  orders.report.Sections()["RF"].AddSubreportObject("Hidden", 0, 0).setSuppress(true);
  client::PageSource source(orders.report.get());
  const std::string first = source.GetPage({}, 1).groups.at(0).name;
  REQUIRE_FALSE(orders.report.HasSavedData());
  orders.database.execute("UPDATE customers SET country = 'Aaland'");
  DialogScript(exportDialog::kTemplate).press(IDCANCEL).queue();
  orders.report.Export(true);
  afterExport(orders.report);
  CHECK(source.GetPage({}, 1).groups.at(0).name == first);
  CHECK(wasCancelled(orders.report, client::Failure(kCancelled, "User cancelled.")));
  CHECK(source.GetPage({}, 1).groups.at(0).name == first);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Who closes the viewer while it reads ends that too") {
  Orders orders;
  client::PageSource source(orders.report.get());
  const std::string first = source.GetPage({}, 1).groups.at(0).name;
  const int32_t selected = orders.report.PrintingStatus().NumberOfRecordSelected();
  orders.database.execute("UPDATE customers SET country = 'Aaland'");
  ViewerFrame frame(orders.report.get());
  DialogScript(ViewerFrame::kFrame)
      .step("refresh",
            [](CDialog& d) {
              d.PostMessage(WM_CLOSE);  // It arrives while the records are read.
              d.SendMessage(WM_COMMAND, ViewerFrame::kRefresh);
              return true;
            })
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
  CHECK(orders.report.PrintingStatus().NumberOfRecordSelected() == selected);
  CHECK(source.GetPage({}, 1).groups.at(0).name == first);
}

TEST_CASE("The pointer says where a double click opens something") {
  Orders orders;
  ViewerFrame frame(orders.report.get());
  std::set<std::string> pointers;
  DialogScript(ViewerFrame::kFrame)
      .step("go down the page",
            [&](CDialog& d) {
              CWnd& pages = *d.GetDlgItem(ViewerFrame::kPages);
              const Rect inside = pages.GetClientRect();
              for (int y = 0; y < inside.bottom; y += 4) {
                pages.SendMessage(WM_MOUSEMOVE, 0, intptr_t(uint32_t(y) << 16 | uint32_t(inside.right / 2)));
                pointers.insert(pointerOf(pages));
              }
              return true;
            })
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
  CHECK(pointers == std::set<std::string>{"", "OpenCursor"});
}

TEST_CASE("A country opens in a tab of its own, with its rows and its total") {
  Orders orders;
  client::PageSource source(orders.report.get());
  const std::string country = source.GetPage({}, 1).groups.at(0).name;
  const std::vector<std::string> totals = totalsOf(orders, country);
  std::multiset<std::string> expected;
  for (const auto& row : orders.database.query("SELECT orders.id" + joinedOrders(country)))
    expected.insert(row[0]);

  ViewerFrame frame(orders.report.get());
  DialogScript(ViewerFrame::kFrame)
      .step("open the country", open(country))
      .step("look", looksRight("viewer"))
      .select(ViewerFrame::kTabs, 0)
      .step("open it again", open(country))
      .expect([](CDialog& d) { return d.item<CTabCtrl>(ViewerFrame::kTabs)->GetItemCount() == 2; })
      .expect([&](CDialog& d) { return ordersOn(pageOf(d)) == expected; })
      .expect(shows(totals[0]))
      .expect(shows(totals[1]))
      .expect(shows(totals[2]))
      .step("update the buttons", idle)
      .select(ViewerFrame::kTools, "Close tab")
      .expect(shows(1))
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Orders without a country have a group and a tab that one can see") {
  Orders orders;
  orders.database.execute("UPDATE customers SET country = NULL WHERE country = 'Canada'");
  ViewerFrame frame(orders.report.get());
  DialogScript(ViewerFrame::kFrame)
      .click(ViewerFrame::kGroups, "–")
      .step("open them", open(""))
      .select(ViewerFrame::kTabs, 0)
      .select(ViewerFrame::kTabs, "–")
      .expect([](CDialog& d) { return d.item<CTabCtrl>(ViewerFrame::kTabs)->GetCurSel() == 1; })
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("After a refresh whose first page fails, a country's rows don't stand for the whole report") {
  Orders orders;
  orders.report.FormulaFields().Add("Rest", "1 / (Maximum ({Orders.id}) - 999)");
  orders.report.Sections()["RH"].AddFieldObject("{@Rest}", 0, 0);
  orders.report.setMorePrintEngineErrorMessages(false);
  const std::string country = client::PageSource(orders.report.get()).GetPage({}, 1).groups.at(0).name;
  const auto refreshWith = [&](const char* last) {
    return [&orders, last](CDialog& d) {
      orders.database.execute(std::string("UPDATE orders SET id = ") + last + " WHERE id >= 600");
      d.SendMessage(WM_COMMAND, ReportViews::kRefresh);
      return true;
    };
  };
  ViewerFrame frame(orders.report.get());
  DialogScript(ViewerFrame::kFrame)
      .step("open the country", open(country))
      .step("refresh in vain",
            [&](CDialog& d) {
              DialogScript::answer("zero", IDOK);
              return refreshWith("999")(d);
            })
      .expect([](CDialog& d) { return pageOf(d).sections.empty(); })
      .step("refresh", refreshWith("600"))
      .expect(shows(1))
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Who clicks another tab while one is read keeps to the one that was asked for") {
  Orders orders;
  const std::string country = client::PageSource(orders.report.get()).GetPage({}, 1).groups.at(0).name;
  ViewerFrame frame(orders.report.get());
  bool clicks = false;
  const client::Listening toPages = orders.report.onBeforeFormatPage([&](int32_t) {
    if (!std::exchange(clicks, false)) return;
    auto& tabs = *static_cast<CDialog&>(frame).item<CTabCtrl>(ViewerFrame::kTabs);
    Rect country;
    tabs.GetItemRect(1, country);
    clickMouse(tabs, country.topLeft() + Point{5, 5});
    PumpMessages();
  });
  DialogScript(ViewerFrame::kFrame)
      .step("open the country", open(country))
      .step("close it",
            [&](CDialog& d) {
              orders.report.DiscardSavedData();
              clicks = true;
              d.SendMessage(WM_COMMAND, ReportViews::kClose);
              return !clicks;
            })
      .expect([](CDialog& d) {
        const auto& tabs = *d.item<CTabCtrl>(ViewerFrame::kTabs);
        return tabs.GetItemCount() == 1 && tabs.GetCurSel() == 0;
      })
      .step("update the buttons", idle)
      .select(ViewerFrame::kTools, "Next")
      .expect(shows(2))
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

// ---- Charts and maps

namespace {

constexpr Rect kPicture{0, 700, 10400, 5500};

void addChart(RDReportDefinition& report, RDSection& header) {
  auto style = makeRef<RDChartStyle>(report);
  style->settings.types = {ChartType::Bar, ChartSubtype::Bars};
  style->settings.ResetAxisOptions();
  style->LoadTemplateForType();
  style->ApplyToGraph();
  std::unique_ptr<RDValueGridDefinitionBase> data = sumsByGroup(report, 0, "@Amount");
  style->ApplyDataLayout(*data);
  RDReportDocument& document = *report.GetDocument();
  checkOrders(document.SubmitCommand(
      std::make_unique<InsertChartCommand>(document, std::move(data), std::move(style), header, kPicture)));
}

void addMap(RDReportDefinition& report, RDSection& header) {
  InsertObject(report,
               std::make_unique<RDMapObject>(
                   header, makeRef<RDMapDefinition>(report, sumsByGroup(report, 0, "@Amount"), nullptr,
                                                    makeRef<RDMapStyle>())),
               header, kPicture);
}

}  // namespace

TEST_CASE("A double click on a bar of a chart, or on a region of a map, opens that country") {
  for (const auto add : {addChart, addMap}) {
    Orders orders;
    RDReportDefinition& design = *documentOf(orders.report.get()).GetReportDefinition();
    RDSection& header = *design.GetSection(AreaKind::Report, 0);
    add(design, header);
    SetSectionHeight(design, header, kPicture.bottom);

    client::PageSource source(orders.report.get());
    const PageContent page = source.GetPage({}, 1);
    CHECK(Metafile::read(bytesOf(page.pictures.at(0))));  // sharp at every zoom
    writeLook(*client::PictureOf(page, 96), add == addChart ? "viewer-chart" : "viewer-map");
    std::optional<client::OpenableView> found;
    Point place = page.sections.at(0).rect.topLeft() + kPicture.topLeft();
    const Point origin = place;
    constexpr int32_t kStep = 300;
    for (; !found && place.y < origin.y + kPicture.height(); place.y += kStep)
      for (place.x = origin.x; !found && place.x < origin.x + kPicture.width(); place.x += kStep)
        found = source.GetViewAt({}, page, place);
    REQUIRE(found);
    place = place - Point{kStep, kStep};

    const std::vector<std::string> totals = totalsOf(orders, found->title);
    ViewerFrame frame(orders.report.get());
    DialogScript(ViewerFrame::kFrame)
        .step("double click",
              [&](CDialog& d) {
                d.item<PagePane>(ViewerFrame::kPages)->onDoubleClick(place);
                return true;
              })
        .step("look", looksRight(add == addChart ? "viewer-of-chart" : "viewer-of-map"))
        .expect([](CDialog& d) { return d.item<CTabCtrl>(ViewerFrame::kTabs)->GetItemCount() == 2; })
        .step("go to its last page",
              [](CDialog& d) {
                d.SendMessage(WM_COMMAND, ViewerFrame::kLast);
                return true;
              })
        .expect(shows(totals[0]))
        .expect(shows(totals[1]))
        .expect(shows(totals[2]))
        .step("close", closeFrame)
        .queue();
    frame.DoModal();
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("The pointer says that a chart's bars open groups, also where the page has nothing else") {
  Orders orders;
  RDReportDefinition& design = *documentOf(orders.report.get()).GetReportDefinition();
  RDSection& header = *design.GetSection(AreaKind::Report, 0);
  addChart(design, header);
  SetSectionHeight(design, header, kPicture.bottom);
  orders.report.Areas()["RH"].setNewPageAfter(true);
  ViewerFrame frame(orders.report.get());
  DialogScript(ViewerFrame::kFrame)
      .expect([](CDialog& d) { return pageOf(d).groups.empty(); })
      .expect([](CDialog& d) {
        return d.item<PagePane>(ViewerFrame::kPages)
            ->opens(pageOf(d).sections.at(0).rect.topLeft() + kPicture.topLeft() + Point{10, 10});
      })
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

namespace {

// A report of the order 77, on a server that wants a password.
struct OrdersOnServer {
  client::Report newReport() const { return application.NewReport(); }
  void readBy(const client::Report& report) const {
    report.Database().Tables().Add("orders", {}, {}, {}, "XQSODBC.DLL", shop.server(), {}, {}, kPostgresUser,
                                   kPostgresPassword);
    report.Sections()["D"].AddFieldObject("{orders.id}", 0, 0);
  }
  void openAgain(client::Report& report) const {
    report.Save(folder / "orders.rpt");
    report = {};
    application.LogOffServer("XQSODBC.DLL", shop.server(), {}, kPostgresUser);
    report = application.OpenReport(folder / "orders.rpt");
  }
  bool sleeps() const {
    return !shop.query(
                    "SELECT 1 FROM pg_stat_activity WHERE wait_event = 'PgSleep' AND "
                    "datname = current_database()")
                .empty();
  }
  const SampleDatabase shop{BackEnd::Postgres,
                            "CREATE TABLE orders (id integer); INSERT INTO orders VALUES (77);"};
  const TestFolder folder;
  const client::Application application = client::Application::create();
};

}  // namespace

TEST_CASE_FIXTURE(OrdersOnServer,
                  "The password that a report's server wants is asked for before the report reads") {
  client::Report report = newReport();
  SUBCASE("") {
    readBy(report);
  }
  SUBCASE("also for a subreport") {
    readBy(report.Sections()["RH"].AddSubreportObject("Orders", 0, 0).OpenSubreport());
  }
  openAgain(report);
  ViewerFrame frame(report.get());
  DialogScript(logOnDialog::kTemplate).setText(logOnDialog::kPassword, kPostgresPassword).press(IDOK).queue();
  DialogScript(ViewerFrame::kFrame).expect(shows("77")).step("close", closeFrame).queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE_FIXTURE(OrdersOnServer,
                  "A report's saved records serve without a log-on, but a subreport may lack its own") {
  shop.execute("CREATE TABLE notes (id integer); INSERT INTO notes VALUES (88)");
  client::Report report = newReport();
  readBy(report);
  client::Report notes = report.Sections()["RH"].AddSubreportObject("Notes", 0, 0).OpenSubreport();
  notes.Database().Tables().Add("notes", {}, {}, {}, "XQSODBC.DLL", shop.server(), {}, {}, kPostgresUser,
                                kPostgresPassword);
  notes.Sections()["D"].AddFieldObject("{notes.id}", 0, 0);
  notes = {};
  report.Sections()["RH"].setSuppress(true);
  report.ReadRecords();
  openAgain(report);
  DialogScript logOn(logOnDialog::kTemplate);
  std::string shown = "77";
  SUBCASE("which no page shows") {
    logOn.press(IDCANCEL).queue();
  }
  SUBCASE("which a page shows now") {
    report.Sections()["RH"].setSuppress(false);
    logOn.setText(logOnDialog::kPassword, kPostgresPassword).press(IDOK).queue();
    shown = "88";
  }
  ViewerFrame frame(report.get());
  DialogScript(ViewerFrame::kFrame).expect(shows(shown)).step("close", closeFrame).queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE_FIXTURE(OrdersOnServer, "Who closes the viewer need not wait for a server that still sorts") {
  shop.execute("CREATE VIEW slowly AS SELECT id FROM orders, pg_sleep(60)");
  const client::Report report = newReport();
  client::Report slow = report;
  SUBCASE("") {}
  SUBCASE("also for a subreport") {
    slow = report.Sections()["RH"].AddSubreportObject("Orders", 0, 0).OpenSubreport();
  }
  slow.Database().Tables().Add("slowly", {}, {}, {}, "XQSODBC.DLL", shop.server(), {}, {}, kPostgresUser,
                               kPostgresPassword);
  slow.Sections()["D"].AddFieldObject("{slowly.id}", 0, 0);
  ViewerFrame frame(report.get());
  const std::jthread user([&](std::stop_token stop) {
    while (!sleeps() && !stop.stop_requested()) continue;
    for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(200)))
      frame.PostMessage(WM_CLOSE);  // again if nothing happens, as people do
  });
  const auto begun = std::chrono::steady_clock::now();
  frame.DoModal();
  CHECK(std::chrono::steady_clock::now() - begun < std::chrono::seconds(50));
}

namespace {

// A viewer whose user presses Escape as soon as he reads that records come.
class ImpatientFrame : public ViewerFrame {
 public:
  using ViewerFrame::ViewerFrame;
  std::string news() const { return GetDlgItem(kStatus)->GetWindowText(); }
  std::chrono::steady_clock::time_point pressed;

 protected:
  intptr_t OnMessage(const Msg& m) override {
    const intptr_t answer = ViewerFrame::OnMessage(m);
    if (m.id == WM_TIMER && news().starts_with("Reading: ") && pressed == decltype(pressed)()) {
      pressed = std::chrono::steady_clock::now();
      pressKeyLater(VK_ESCAPE);
    }
    return answer;
  }
};

}  // namespace

TEST_CASE_FIXTURE(OrdersOnServer,
                  "Escape ends a refresh from a slow server, also there, and the pages and records stay") {
  const client::Report report = newReport();
  readBy(report);
  ImpatientFrame frame(report.get());
  const auto refresh = [&](CDialog& viewer) {
    shop.execute(
        "ALTER TABLE orders RENAME TO quick; CREATE VIEW orders AS SELECT i AS id FROM generate_series(1, "
        "600) i "
        "WHERE pg_sleep(0.1 + 0 * i) IS NOT NULL");
    viewer.SendMessage(WM_COMMAND, ReportViews::kRefresh);
    CHECK(std::chrono::steady_clock::now() - frame.pressed < std::chrono::seconds(20));
    return !sleeps();
  };
  DialogScript(ViewerFrame::kFrame)
      .expect(shows("77"))
      .step("refresh", refresh)
      .expect(shows("77"))
      .expect([&](CDialog&) { return frame.news().starts_with("Data of "); })
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
  CHECK(report.HasSavedData());
}

TEST_CASE("Escape ends the count of pages and the way to the last one, and the report has all its records") {
  Orders orders;
  int presses = 2;
  const client::Listening toPages = orders.report.onBeforeFormatPage([&](int32_t page) {
    if (page < 4 || !presses) return;
    --presses;
    pressKeyLater(VK_ESCAPE);
    PumpMessages();
  });
  ViewerFrame frame(orders.report.get());
  const auto hasAll = [](CDialog& d) {
    return d.GetDlgItem(ViewerFrame::kStatus)->GetWindowText().starts_with("Data of ");
  };
  DialogScript(ViewerFrame::kFrame)
      .expect(shows(1))
      .expect([&](CDialog& d) { return presses == 1 && hasAll(d); })
      .select(ViewerFrame::kTools, "Last")
      .expect([&](CDialog& d) { return presses == 0 && hasAll(d) && pageOf(d).number == 1; })
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A report that finds no records says so") {
  Orders orders;
  orders.report.setRecordSelectionFormula("{Orders.id} < 0");
  ViewerFrame frame(orders.report.get());
  const auto says = [](const char* words) -> std::function<bool(CDialog&)> {
    return [words](CDialog& d) {
      return d.GetDlgItem(ViewerFrame::kStatus)->GetWindowText().starts_with(words);
    };
  };
  DialogScript(ViewerFrame::kFrame)
      .expect(says("No records were found."))
      .step("select",
            [&](CDialog&) {
              orders.report.setRecordSelectionFormula("");
              return true;
            })
      .keys("{F5}")
      .expect(says("Data of "))
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Alerts are told once for each time that the records are read") {
  Orders orders;
  orders.report.ReportAlerts().Add("Late", "", true, "{Orders.id} = 5",
                                   "\"Order \" + ToText ({Orders.id}, 0)");
  ViewerFrame frame(orders.report.get());
  const auto alert = [](CDialog&) {
    DialogScript::answer("Late: Order 5", IDOK);
    return true;
  };
  DialogScript::answer("Late: Order 5", IDOK);
  DialogScript(ViewerFrame::kFrame)
      .select(ViewerFrame::kTools, "Next")
      .step("alert", alert)
      .keys("{F5}")
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("After a refresh that fails, the alerts of the former records have their messages") {
  Orders orders;
  const client::ReportAlert alert = orders.report.ReportAlerts().Add("Late", "", true, "{Orders.id} = 5",
                                                                     "\"Order \" + ToText ({Orders.id}, 0)");
  orders.report.setMorePrintEngineErrorMessages(false);
  client::PageSource pages(orders.report.get());
  pages.GetPage({}, 1);
  orders.database.execute("ALTER TABLE orders RENAME TO gone");
  CHECK_THROWS_AS(pages.Refresh(), client::Failure);
  CHECK(alert.AlertInstances()[1].AlertMessage() == "Order 5");
}

namespace {

// A parameter that the report's header shows.
void addTitle(const client::Report& report) {
  report.ParameterFields().Add("Title", vrStringField);
  report.Sections()["RH"].AddFieldObject("{?Title}", 0, 0);
}

void refreshAndClose(ViewerFrame& frame, DialogScript script) {
  using enum enterValuesDialog::Id;
  script
      .step("refresh",
            [](CDialog& viewer) {
              DialogScript(kTemplate)
                  .step("update the buttons", [&](CDialog&) { return idle(viewer); })
                  .setText(kDiscrete, "Answered")
                  .press(IDOK)
                  .queue();
              viewer.SendMessage(WM_COMMAND, ReportViews::kRefresh);
              return true;
            })
      .expect(shows("Answered"))
      .step("update the buttons",
            [](CDialog& viewer) {
              DialogScript(kTemplate)
                  .expect([](CDialog& d) { return d.GetDlgItem(kDiscrete)->GetWindowText() == "Answered"; })
                  .setText(kDiscrete, "Again")
                  .press(IDOK)
                  .queue();
              return idle(viewer);
            })
      .select(ViewerFrame::kTools, "Refresh")
      .expect(shows("Again"))
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

}  // namespace

TEST_CASE("A refresh asks for the parameter that was refused before the viewer opened") {
  Orders orders;
  addTitle(orders.report);
  DialogScript(enterValuesDialog::kTemplate).press(IDCANCEL).queue();
  CHECK_THROWS(orders.report.ReadRecords());

  ViewerFrame frame(orders.report.get());
  DialogScript::answer("The parameter \"Title\" has no value.", IDOK);
  refreshAndClose(frame, DialogScript(ViewerFrame::kFrame));
}

TEST_CASE("A refresh asks for the parameter whose value the viewer began with") {
  Orders orders;
  addTitle(orders.report);
  const auto value = client::ParameterValue::create();
  value.setStartValue("Given");
  const auto values = client::ParameterValues::create();
  values.Add(value);
  const auto info = client::ParameterValueInfo::create();
  info.setParameterName("Title");
  info.setParameterValues(values);
  const auto infos = client::ParameterValueInfos::create();
  infos.Add(info);

  ViewerFrame frame(orders.report.get(), infos);
  refreshAndClose(frame, DialogScript(ViewerFrame::kFrame).expect(shows("Given")));
}

TEST_CASE_FIXTURE(OrdersOnServer, "Who has cancelled the log-on is asked nothing more, and can try again") {
  client::Report report = newReport();
  readBy(report);
  addTitle(report);
  openAgain(report);
  const auto logOn = [](CDialog& frame) {
    DialogScript(logOnDialog::kTemplate)
        .setText(logOnDialog::kPassword, kPostgresPassword)
        .press(IDOK)
        .queue();
    DialogScript(enterValuesDialog::kTemplate)
        .setText(enterValuesDialog::kDiscrete, "Answered")
        .press(IDOK)
        .queue();
    frame.SendMessage(WM_COMMAND, ReportViews::kRefresh);
    return true;
  };
  ViewerFrame frame(report.get());
  DialogScript(logOnDialog::kTemplate).press(IDCANCEL).queue();
  DialogScript(ViewerFrame::kFrame)
      .step("update the buttons", idle)
      .step("log on", logOn)
      .expect(shows("77"))
      .step("update the buttons", idle)
      .select(ViewerFrame::kTools, "Zoom in")
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE_FIXTURE(OrdersOnServer,
                  "Who cancels the log-on of a refresh keeps the pages and the report's records") {
  client::Report report = newReport();
  readBy(report);
  report.ReadRecords();
  openAgain(report);
  const auto refresh = [](CDialog& frame) {
    DialogScript(logOnDialog::kTemplate).press(IDCANCEL).queue();
    frame.SendMessage(WM_COMMAND, ReportViews::kRefresh);
    return true;
  };
  ViewerFrame frame(report.get());
  DialogScript(ViewerFrame::kFrame)
      .expect(shows("77"))
      .step("refresh", refresh)
      .expect(shows("77"))
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
  CHECK(report.HasSavedData());
}

// Saved data then have the groups, but not their records.
TEST_CASE_FIXTURE(OrdersOnServer, "Who opens a group that the server has made can log on for its records") {
  client::Report report = newReport();
  readBy(report);
  report.AddGroup(0, report.Database().Tables()[1].Fields()[1], vrGCAnyValue, vrAscendingOrder);
  report.Areas()["D"].setHideForDrillDown(true);
  report.setPerformGroupingOnServer(true);
  report.ReadRecords();
  openAgain(report);
  const auto openGroup = [](CDialog& frame) {
    DialogScript(logOnDialog::kTemplate)
        .setText(logOnDialog::kPassword, kPostgresPassword)
        .press(IDOK)
        .queue();
    return open("77")(frame);
  };
  ViewerFrame frame(report.get());
  DialogScript(ViewerFrame::kFrame)
      .step("open the group", openGroup)
      .expect([](CDialog& d) { return ordersOn(pageOf(d)) == std::multiset<std::string>{"77"}; })
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE_FIXTURE(OrdersOnServer,
                  "A tab whose page can't be read leaves the tab and the page that are shown") {
  shop.execute("INSERT INTO orders VALUES (78)");
  client::Report report = newReport();
  readBy(report);
  report.AddGroup(0, report.Database().Tables()[1].Fields()[1], vrGCAnyValue, vrAscendingOrder);
  report.Areas()["D"].setHideForDrillDown(true);
  report.setPerformGroupingOnServer(true);
  const auto tabIs = [](int tab) {
    return [=](CDialog& d) {
      return d.item<CTabCtrl>(ViewerFrame::kTabs)->GetCurSel() == tab;
    };
  };
  ViewerFrame frame(report.get());
  DialogScript(ViewerFrame::kFrame)
      .step("open a group", open("77"))
      .select(ViewerFrame::kTabs, 0)
      .step("open the other one", open("78"))
      .expect(tabIs(2))
      .step("lose the table",
            [&](CDialog&) {
              shop.execute("DROP TABLE orders");
              DialogScript::answer("orders", IDOK);
              return true;
            })
      .select(ViewerFrame::kTabs, 1)
      .expect([](CDialog& d) { return ordersOn(pageOf(d)) == std::multiset<std::string>{"78"}; })
      .expect(tabIs(2))
      .step("close the tab, which would show the one before",
            [](CDialog& d) {
              DialogScript::answer("orders", IDOK);
              d.SendMessage(WM_COMMAND, ViewerFrame::kClose);
              return true;
            })
      .expect([](CDialog& d) { return ordersOn(pageOf(d)) == std::multiset<std::string>{"78"}; })
      .expect(tabIs(2))
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Who cancels the question for a subreport's parameter is asked again") {
  Orders orders;
  addTitle(orders.report.Sections()["RH"].AddSubreportObject("Titles", 0, 0).OpenSubreport());
  client::PageSource source(orders.report.get());
  DialogScript(enterValuesDialog::kTemplate).press(IDCANCEL).queue();
  try {
    source.GetPage({}, 1);
    FAIL("the cancel was not told");
  } catch (const client::Failure& failure) {
    CHECK(wasCancelled(orders.report, failure));
  }
  DialogScript(enterValuesDialog::kTemplate)
      .setText(enterValuesDialog::kDiscrete, "Answered")
      .press(IDOK)
      .queue();
  source.GetPage({}, 1);
  CHECK(DialogScript::failures() == "");
}
