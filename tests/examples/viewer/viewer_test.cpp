// The viewer over the orders report, as a user drives it.
#include <regex>
#include <set>

#include "client/Application.h"
#include "client/Report.h"
#include "framework/print/printer.h"
#include "output/print/pdf_pages.h"
#include "output/print/viewed.h"
#include "platform/draw/bitmap.h"
#include "platform/window/script_steps.h"
#include "support/dialog_look.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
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

// The buttons then show what can be done.
bool idle(CDialog& frame) {
  frame.SendMessage(WM_KICKIDLE);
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

}  // namespace

TEST_CASE("The viewer's page looks like the printed one") {
  Orders orders;
  orders.report.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", orders.folder / "orders.pdf");
  orders.report.setPaperSize(vrPaperA4);
  orders.report.PrintOut(false);
  outputOf({"pdftoppm", "-r", "96", "-f", "2", "-l", "2", "-png", "-singlefile", orders.folder / "orders.pdf",
            orders.folder / "printed"});
  const std::optional<Bitmap> printed = readPicture(readFile(orders.folder / "printed.png"));
  REQUIRE(printed);

  client::PageSource source(orders.report.get());
  const std::shared_ptr<Bitmap> shown = client::PictureOf(source.GetPage({}, 2), 96);
  writeLook(*shown, "viewer-page");
  writeLook(*printed, "viewer-page-printed");
  CHECK(std::abs(shown->width() - printed->width()) <= 1);
  CHECK(std::abs(shown->height() - printed->height()) <= 1);
  const Rect common{0, 0, std::min(shown->width(), printed->width()),
                    std::min(shown->height(), printed->height())};
  const std::vector<int> ours = shadesOf(partOf(*shown, common)), theirs = shadesOf(partOf(*printed, common));
  size_t different = 0;
  for (size_t i = 0; i < ours.size(); ++i) different += std::abs(ours[i] - theirs[i]) > 40;
  CHECK(different * 100 < ours.size());
}

TEST_CASE("A user turns pages, searches, and goes to groups") {
  Orders orders;
  const std::string last = orders.database.query("SELECT max(country) FROM customers")[0][0];
  client::PageSource source(orders.report.get());
  const uint32_t pages = uint32_t(source.GetLastPageNumber({}));
  const uint32_t lastGroup = uint32_t(source.FindText({}, "All of " + last, 1));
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
      .step("search",
            [&](CDialog& d) {
              d.GetDlgItem(ViewerFrame::kSearch)->SetFocus();
              return true;
            })
      .step("update the buttons", idle)
      .select(ViewerFrame::kTools, "First")
      .setText(ViewerFrame::kSearch, "All of " + last)
      .keys("{Enter}")
      .expect(shows(lastGroup))
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A country opens in a tab of its own, with its rows and its total") {
  Orders orders;
  client::PageSource source(orders.report.get());
  const std::string country = source.GetPage({}, 1).groups.at(0).name;
  const std::string joined =
      " FROM orders JOIN customers ON customers.id = customer WHERE country = '" + country + "'";
  std::multiset<std::string> expected;
  for (const auto& row : orders.database.query("SELECT orders.id" + joined)) expected.insert(row[0]);
  const auto row = orders.database.query(
      "SELECT count(*), sum(quantity * CAST(round(price * 100) AS INTEGER))" + joined)[0];
  const std::string cents = row[1];
  std::string total = cents.substr(0, cents.size() - 2) + "." + cents.substr(cents.size() - 2);
  for (size_t at = total.find('.'); at > 3; at -= 3) total.insert(at - 3, ",");

  ViewerFrame frame(orders.report.get());
  DialogScript(ViewerFrame::kFrame)
      .step("open the country", open(country))
      .step("look", looksRight("viewer"))
      .expect([](CDialog& d) { return d.item<CTabCtrl>(ViewerFrame::kTabs)->GetItemCount() == 2; })
      .expect([&](CDialog& d) { return ordersOn(pageOf(d)) == expected; })
      .expect(shows("All of " + country))
      .expect(shows("Orders: " + row[0]))
      .expect(shows(total))
      .step("update the buttons", idle)
      .select(ViewerFrame::kTools, "Close tab")
      .expect(shows(1))
      .step("close", closeFrame)
      .queue();
  frame.DoModal();
  CHECK(DialogScript::failures() == "");
}
