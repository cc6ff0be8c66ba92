/*
 * Lays out subreports on pages of a few lines and compares the words, and in places the sizes,
 * with what is expected. A case builds its Customers, changes the design and then asks for pages,
 * since the first request reads the data. The words come object by object: of two subreports side
 * by side, all lines of the first on that page stand before those of the second. Some of the later
 * cases also drop the cached pages and format them in another order, where counts and page numbers
 * must come out as before.
 */
#include "customers.h"
#include "output/formatting/subreport/formatted_subreport.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/fields/special_fields.h"
#include "report/objects/drawing_object.h"
#include "support/stream_look.h"

using namespace vr;

TEST_CASE("A subreport shows the records that belong to its parent's, over as many pages as they need") {
  auto asDesigned = [](Customers&) {
  };
  // It is static, so the designs below can call it without capturing anything.
  static constexpr auto labelled = [](Customers& book, int32_t height) {
    ReportSettings& settings = book.subreport->GetSubreportDefinition()->settings;
    settings.kind = ReportKind::Labels;
    settings.layout = {.width = Customers::kWidth, .height = height};
  };
  const struct {
    const char* what;
    std::vector<std::pair<std::string, int>> orders;
    std::function<void(Customers&)> design;
    std::string pages;
  } cases[] = {
      {"none and one", {{"Ana", 2}, {"Bo", 0}, {"Cy", 1}}, asDesigned, "Ana a1 a2 Bo Cy c1"},
      {"two pages", {{"Ana", 2}, {"Bo", 4}}, asDesigned, "Ana a1 a2 Bo b1 b2 b3 | b4"},
      {"three pages",
       {{"Ana", 12}, {"Bo", 1}},
       asDesigned,
       "Ana a1 a2 a3 a4 a5 | a6 a7 a8 a9 a10 | a11 a12 Bo b1"},
      {"two side by side",
       {{"Ana", 7}},
       [](Customers& book) { book.addSubreport(); },
       "Ana a1 a2 a3 a4 a5 a1 a2 a3 a4 a5 | a6 a7 a6 a7"},
      {"six side by side, more than are held from page to page",
       {{"Ana", 6}, {"Bo", 1}},
       [](Customers& book) {
         // The name and six subreports need seven columns of 1500, more than the four that the
         // paper has otherwise.
         book.paper.cx = 8 * Customers::kWidth;
         for (int more = 0; more < 5; ++more) book.addSubreport();
       },
       "Ana a1 a2 a3 a4 a5 a1 a2 a3 a4 a5 a1 a2 a3 a4 a5 a1 a2 a3 a4 a5 a1 a2 a3 a4 a5 a1 a2 a3 a4 a5 | "
       "a6 a6 a6 a6 a6 a6 Bo b1 b1 b1 b1 b1 b1"},
      {"kept together",
       {{"Ana", 3}, {"Bo", 3}, {"Cy", 7}},
       [](Customers& book) {
         // Bo's three lines do not fit in the two left below Ana's, so they move to page 2
         // together. Cy's seven are more than a page holds and are divided after all, five and
         // two.
         Customers::editFormat(*book.subreport, [](auto& format) { format.keepTogether = true; });
       },
       "Ana a1 a2 a3 | Bo b1 b2 b3 | Cy c1 c2 c3 c4 c5 | c6 c7"},
      {"unable to grow",
       {{"Ana", 3}, {"Bo", 3}},
       [](Customers& book) {
         // The object stays at its one line, which holds the first order. The others are cut off
         // and do not go on to the next page.
         Customers::editFormat(*book.subreport, [](auto& format) { format.canGrow = false; });
       },
       "Ana a1 Bo b1"},
      {"labels that are higher than the object, which cannot grow",
       {{"Ana", 3}, {"Bo", 3}},
       [](Customers& book) {
         // The label takes two lines and the object has one, and still the first order has to
         // show.
         labelled(book, 2 * Customers::kLine);
         Customers::editFormat(*book.subreport, [](auto& format) { format.canGrow = false; });
       },
       "Ana a1 Bo b1"},
      {"the same labels with a section for each line",
       {{"Ana", 3}, {"Bo", 3}},
       [](Customers& book) {
         labelled(book, 3 * Customers::kLine);
         RDReportDefinition& lines = *book.subreport->GetSubreportDefinition();
         // The second section puts the customer below each item. The object is made two lines
         // high, so it shows a1 and Ana, both from the first order.
         RDSection& second = lines.InsertSection(lines.GetSection(AreaKind::Detail)->CreateSection(1));
         book.show(second, Customers::field(lines, "O.Customer"));
         book.report.details().SetHeight(2 * Customers::kLine);
         book.subreport->SetSize({Customers::kWidth, 2 * Customers::kLine});
         Customers::editFormat(*book.subreport, [](auto& format) { format.canGrow = false; });
       },
       "Ana a1 Ana Bo b1 Bo"},
      {"labels that are higher than the page",
       {{"Ana", 2}, {"Bo", 1}},
       [](Customers& book) { labelled(book, 9 * Customers::kLine); },
       "Ana a1 | a2 | Bo b1"},
      {"hidden",
       {{"Ana", 3}, {"Bo", 3}},
       [](Customers& book) {
         Customers::editFormat(*book.subreport, [](auto& format) { format.shown = false; });
       },
       "Ana Bo"},
      {"on demand",
       {{"Ana", 3}, {"Bo", 3}},
       [](Customers& book) { book.subreport->SetOnDemand(true); },
       "Ana Orders Bo Orders"},
      {"on demand, with a caption of its own",
       {{"Ana", 3}, {"Bo", 3}},
       [](Customers& book) {
         book.subreport->SetOnDemand(true);
         // For Bo the caption comes out empty, so nothing stands beside that name.
         book.subreport->SetOnDemandCaptionFormula(
             book.report.conditional(kTextAttribute, "if {C.Name} = 'Bo' then '' else 'of' + {C.Name}"));
       },
       "Ana ofAna Bo"},
      {"in a group's footer",
       {{"Ana", 7}, {"Bo", 2}},
       [](Customers& book) {
         // The subreport moves from the details to the footer of a group for each name. On page 1
         // the name takes one line and a1 to a4 the other four; page 2 holds a5 to a7, then Bo and
         // b1.
         must(RemoveObject(book.report.definition(), *book.subreport));
         RDGroupAreaPair& group = book.report.addGroup(book.report.field("C.Name"));
         RDSection& footer = *group.GetFooterArea().GetSections()[0];
         group.GetHeaderArea().GetSections()[0]->SetHeight(0);
         footer.SetHeight(Customers::kLine);
         footer.GetDesignOptions().edit().keepTogether = false;
         book.subreport = &book.addSubreport(footer);
       },
       "Ana a1 a2 a3 a4 | a5 a6 a7 Bo b1 | b2"},
      {"in a section taller than the page",
       {{"Ana", 7}, {"Bo", 1}},
       [](Customers& book) { book.report.details().SetHeight(6 * Customers::kLine); },
       "Ana a1 a2 a3 a4 a5 | a6 a7 Bo b1 | "},
      {"below the page's end",
       {{"Ana", 2}, {"Bo", 1}},
       [](Customers& book) {
         // The subreport begins 6 lines down and a page has 5, so a1 stands on the second line of
         // page 2. Ana's section ends after the third, where Bo follows; 6 lines further is the
         // last line of page 3, with b1. What is left of Bo's section takes up page 4, which is
         // blank.
         book.report.details().SetHeight(8 * Customers::kLine);
         book.subreport->SetPosition({1500, 6 * Customers::kLine});
       },
       "Ana | a1 a2 Bo | b1 | "},
  };
  for (auto& c : cases)
    for (const bool pagesOnce : {false, true}) {
      INFO(std::string(c.what));
      CAPTURE(pagesOnce);
      Customers book(c.orders);
      c.design(book);
      // formatter() reads the data at its first call, so this has to come after design(). Both
      // settings must give the same pages.
      book.formatter().SetFormatsPagesOnce(pagesOnce);
      CHECK(book.read() == c.pages);
      CHECK(differenceOfStreams(book) == "");
    }
}

TEST_CASE("What stands below a subreport in its section follows its last record, on whatever page") {
  const struct {
    int32_t lines;  // of a page
    const char* pages;
  } cases[] = {
      {20, "Ana a1 a2 a3 a4 a5 /Ana Bo /Bo Cy c1 c2 /Cy"},
      {5, "Ana a1 a2 a3 a4 a5 | /Ana Bo /Bo Cy c1 c2 | /Cy"},
      {3, "Ana a1 a2 a3 | a4 a5 /Ana | Bo /Bo Cy c1 | c2 /Cy"},
  };
  for (auto& c : cases) {
    Customers book({{"Ana", 5}, {"Bo", 0}, {"Cy", 2}});
    RDFieldObject& end = book.show(book.report.details(),
                                   Customers::addFormula(book.report.definition(), "End", "'/' + {C.Name}"));
    // The text moves from the third column to the subreport's, one line below its top. As the
    // subreport grows, the text has to go down with its bottom.
    end.SetPosition({book.subreport->GetPosition().x, Customers::kLine});
    book.report.details().SetHeight(2 * Customers::kLine);
    // Bo has no orders and still takes two lines. On pages of 5, one line for /Ana, two for Bo and
    // two for Cy fill page 2, so /Cy is left for page 3.
    book.paper.cy = c.lines * Customers::kLine;
    CHECK(book.read() == c.pages);
    for (uint32_t number = 1;; ++number) {
      const Ref<PFFormattedPage> page = book.page(number);
      for (auto& section : page->GetSections()) {
        const auto& objects = section->GetObjects();
        // Three objects are the name, the subreport and the text below it. Where a record goes on
        // from the page before, the name is missing and these indexes would not fit.
        if (objects.size() == 3) CHECK(objects[2]->GetRect().top == objects[1]->GetRect().bottom);
      }
      if (page->lastPage) break;
    }
  }
}

TEST_CASE("A subreport is as wide as what it shows, as far as there is room beside it") {
  constexpr int32_t kWidth = Customers::kWidth, kObject = kWidth - 100;
  const struct {
    int fields;         // beside each other in the subreport, which begins in the second column
    int32_t neighbour;  // its column, or 0
    // Fields are 1500 apart and 1400 wide, so two need 2900. A neighbour in column 2 leaves 3000 -
    // 1500 = 1500 for them; one in column 3 leaves 3000, which is enough. Nine fields get what the
    // paper of 6000 leaves beside the first column, 4500.
    int32_t width;
  } cases[] = {
      {1, 0, kObject},          {2, 0, kWidth + kObject}, {2, 2, kWidth},
      {2, 3, kWidth + kObject}, {9, 0, 3 * kWidth},  // The page ends there.
  };
  for (auto& c : cases) {
    Customers book({{"Ana", 7}});
    RDReportDefinition& lines = *book.subreport->GetSubreportDefinition();
    for (int i = 1; i < c.fields; ++i)
      book.show(*lines.GetSection(AreaKind::Detail), Customers::field(lines, "O.Item"));
    if (c.neighbour)
      book.show(book.report.details(), book.report.field("C.Name")).SetPosition({c.neighbour * kWidth, 0});
    for (uint32_t page : {1, 2}) {
      const Ref<PFFormattedPage> shown = book.page(page);
      // On page 1 the name comes before the subreport, so the index is 1. On page 2, where a6 and
      // a7 go on, there is no name and the index is 0.
      CHECK(shown->FirstBodySection()->GetObjects()[page == 1]->GetSize().cx == c.width);
    }
  }
}

TEST_CASE("A frame that a condition draws at the right edge of the paper takes no further sheet") {
  for (const size_t framed : {0, 1}) {  // a field, and the subreport behind it
    CAPTURE(framed);
    Customers book({{"Ana", 2}});
    RDSection& details = book.report.details();
    RDReportObject& object = *details.GetObjects()[int32_t(framed)];
    // Puts the object's right edge on that of the section; the paper is made just as wide below.
    object.SetWidth(details.GetWidth() - object.GetPosition().x);
    RDAdornmentType border = *object.GetAdornment();
    // The double line comes from a formula, not from a style set in the design.
    border.SetFormula(BorderAttribute::RightLineStyle,
                      book.report.conditional(kNumberAttribute, std::to_string(vrLSDoubleLine)));
    must(object.SetAdornment(border));
    book.paper.cx = details.GetWidth();
    CHECK(book.page(1)->WidenToGrids() == details.GetWidth());
  }
}

TEST_CASE("A subreport that cannot grow prints wherever its section is cut by the end of the page") {
  // Heights from 720 to 1420, against sections of 480, so the page ends at many places within a
  // section: at 720 halfway through Bo's, at 960 exactly below it.
  for (int32_t paper = 3 * Customers::kLine; paper < 6 * Customers::kLine; paper += 20) {
    CAPTURE(paper);
    Customers report({{"Ana", 1}, {"Bo", 1}, {"Cy", 1}});
    report.paper.cy = paper;
    report.report.details().SetHeight(2 * Customers::kLine);
    report.subreport->SetPosition({report.subreport->GetPosition().x, 40});
    RDAdornmentType border = *report.subreport->GetAdornment();
    border.edit().topLineStyle = border.edit().bottomLineStyle = vrLSDoubleLine;
    must(report.subreport->SetAdornment(border));
    Customers::editFormat(*report.subreport, [](auto& format) { format.canGrow = false; });
    std::string words = report.read();
    // The page ends are taken out, as they differ with the height of the paper; what matters is
    // that no order is missing. The check below also lets blank pages follow.
    for (size_t end; (end = words.find(" | ")) != words.npos;) words.replace(end, 3, " ");
    CHECK(words.starts_with("Ana a1 Bo b1 Cy c1"));
  }
}

TEST_CASE(
    "What begins just above the end of a column goes to the next page if the next column is too short") {
  for (const bool hasHighTitle : {false, true}) {
    CAPTURE(hasHighTitle);
    Customers book({{"Ana", 4}, {"Bo", 1}});
    book.paper.cy = 6 * Customers::kLine;
    ReportSettings& settings = book.report.definition().settings;
    settings.kind = ReportKind::MultipleColumns;
    settings.layout = {.width = 2 * Customers::kWidth};
    RDSection& title = *book.report.definition().GetSection(AreaKind::Report, 0, 0, true);
    book.show(title, Customers::addFormula(book.report.definition(), "Title", "'Orders'"));
    // A title of one line leaves 1200 of the 1440 in a column: Ana's section of 970 fits there,
    // and Bo's goes to the second column. A title of three lines leaves 720, too little in either
    // column, so Ana waits for page 2.
    title.SetHeight(hasHighTitle ? 3 * Customers::kLine : Customers::kLine);
    for (auto& object : book.report.details().GetObjects())
      object->SetPosition({object->GetPosition().x, 10});
    book.subreport->SetSize({book.subreport->GetSize().cx, 4 * Customers::kLine});
    Customers::editFormat(*book.subreport, [](auto& format) { format.canGrow = false; });
    book.report.details().SetHeight(4 * Customers::kLine + 10);
    CHECK(book.read() == (hasHighTitle ? "Orders | Ana a1 a2 a3 a4 Bo b1" : "Orders Ana a1 a2 a3 a4 Bo b1"));
  }
}

// There the section cannot be cut: above the second one, the first has no room for a line.
TEST_CASE("A subreport that cannot grow prints beside one that is kept together and begins a little lower") {
  const struct {
    int32_t first, second;  // their tops
  } cases[] = {{0, 100}, {100, 160}, {200, 300}};
  for (auto& c : cases) {
    CAPTURE(c.second);
    // Ana's nine lines are 2160 and the page is 1680, so even the subreport that is kept together
    // has to be divided.
    Customers report({{"Bo", 1}, {"Ana", 9}});
    report.paper.cy = 7 * Customers::kLine;
    const auto place = [&](RDSubreportObject& object, int32_t top) {
      object.SetPosition({object.GetPosition().x, top});
      RDAdornmentType border = *object.GetAdornment();
      border.edit().topLineStyle = border.edit().bottomLineStyle = vrLSDoubleLine;
      must(object.SetAdornment(border));
    };
    RDSubreportObject &first = *report.subreport, &second = report.addSubreport();
    place(first, c.first);
    place(second, c.second);
    // High enough for one line of the second subreport, which begins lower than the first.
    report.report.details().SetHeight(c.second + Customers::kLine);
    Customers::editFormat(first, [](auto& format) { format.canGrow = false; });
    Customers::editFormat(second, [](auto& format) { format.keepTogether = true; });
    // On page 2 the first a1 comes from the subreport that cannot grow, the rest from the one
    // beside it. The check ends at a5, so how many more lines fit there is left open.
    CHECK(report.read().starts_with("Bo b1 b1 | Ana a1 a1 a2 a3 a4 a5"));
  }
}

TEST_CASE(
    "What stands beside a long subreport that begins lower is not torn where that goes to the next page") {
  for (const int32_t top : {2, 3}) {
    CAPTURE(top);
    Customers book({{"Ana", 9}});
    book.paper.cy = 6 * Customers::kLine;
    RDReportObject& name = *book.report.details().GetObjects()[0];
    // Four lines high, so the name reaches below the top of the subreport, which is at 2 or 3
    // lines. When the subreport moves to page 2, the section must not be cut through the name at
    // that height.
    name.SetSize({name.GetWidth(), 4 * Customers::kLine});
    book.subreport->SetPosition({book.subreport->GetPosition().x, top * Customers::kLine});
    for (RDReportObject* object : {&name, static_cast<RDReportObject*>(book.subreport)})
      Customers::editFormat(*object, [](auto& format) { format.keepTogether = true; });
    book.report.details().SetHeight(4 * Customers::kLine);
    CHECK(book.page(1)->FirstBodySection()->GetObjects()[0]->GetSize().cy == 4 * Customers::kLine);
    CHECK(book.read() == "Ana | a1 a2 a3 a4 a5 a6 | a7 a8 a9");
  }

  // Another long one fills the page before.
  Customers book({{"Ana", 9}});
  book.paper.cy = 7 * Customers::kLine;
  RDSubreportObject& lower = book.addSubreport();
  lower.SetPosition({lower.GetPosition().x, 2 * Customers::kLine});
  for (RDSubreportObject* object : {book.subreport, &lower})
    Customers::editFormat(*object, [](auto& format) { format.keepTogether = true; });
  book.report.details().SetHeight(3 * Customers::kLine);
  // On page 2 the lower subreport shows a1 to a7, all seven lines of the page. So it begins at the
  // top there, beside a8, and not two lines down as designed.
  CHECK(book.read() == "Ana a1 a2 a3 a4 a5 a6 a7 | a8 a9 a1 a2 a3 a4 a5 a6 a7 | a8 a9");
}

TEST_CASE("Two fields of a line go to the next page together also in a section that is longer than a page") {
  for (const int32_t lower : {0, 20, 100}) {
    CAPTURE(lower);
    Customers book({{"Ana", 0}});
    RDSection& details = book.report.details();
    RDReportObject& first = *details.GetObjects()[0];
    RDReportObject& second = book.show(details, book.report.field("C.Name"));
    for (RDReportObject* object : {&first, &second})
      Customers::editFormat(*object, [](auto& format) { format.keepTogether = true; });
    // Ends at 950 + 240 = 1190, just above the end of the page at 1200.
    first.SetPosition({0, 4 * Customers::kLine - 10});
    // With 0 this one ends at 1200 and still fits. With 20 it ends at 1220 and goes to page 2, and
    // the first, which would fit by itself, has to go with it.
    second.SetPosition({second.GetPosition().x, 4 * Customers::kLine + lower});
    details.SetHeight(8 * Customers::kLine);
    CHECK(book.read() == (lower ? " | Ana Ana" : "Ana Ana | "));
  }
}

TEST_CASE("A subreport that begins just above the end of its label is cut off with all that follows there") {
  for (const int32_t room : {0, 1, 4, 7}) {
    CAPTURE(room);
    Customers book({{"Ana", 2}, {"Bo", 1}});
    ReportSettings& settings = book.report.definition().settings;
    settings.kind = ReportKind::Labels;
    // The label ends 0, 1, 4 or 7 below the top of the subreport, too little for a line of 240.
    // The orders are not carried over to the next label either, so the names are all that shows.
    settings.layout = {.width = 2 * Customers::kWidth, .height = Customers::kLine + room};
    book.subreport->SetPosition({book.subreport->GetPosition().x, Customers::kLine});
    book.report.details().SetHeight(2 * Customers::kLine);
    CHECK(book.read() == "Ana Bo");
  }
}

TEST_CASE("A box in a subreport is closed where the page ends") {
  Customers book({{"Ana", 9}});
  // The line "top" and a1 to a4 take five lines, and the 120 below them are too little for a5.
  book.paper.cy = 5 * Customers::kLine + 120;
  RDReportDefinition& lines = *book.subreport->GetSubreportDefinition();
  RDSection &top = *lines.GetSection(AreaKind::Report, 0, 0, true),
            &end = *lines.GetSection(AreaKind::Report, 0, 0, false);
  book.show(top, Customers::addFormula(lines, "Top", "'top'"));
  book.show(end, Customers::addFormula(lines, "End", "'end'"));
  // The box begins in the subreport's report header and ends in its report footer. With nine
  // orders between them these need 11 lines, so page 1 has the top of the box but not the section
  // in which it ends.
  top.AddObject(
      std::make_unique<RDBoxObject>(DrawingSpan{&top, {20, 20}, &end, {1300, 200}}, DrawingPen{}, kNoColour));
  const Ref<PFFormattedPage> page = book.page(1);
  auto& shown = dynamic_cast<PFFormattedSubreportObject&>(*page->FirstBodySection()->GetObjects()[1]);
  REQUIRE(shown.GetPageOfSubreport()->GetBoxes().size() == 1);
  CHECK(shown.GetPageOfSubreport()->GetBoxes()[0]->GetRect().bottom == shown.GetSize().cy);
}

TEST_CASE("The frame of a subreport in which nothing prints keeps its width") {
  Customers book({{"Ana", 2}});
  RDReportDefinition& lines = *book.subreport->GetSubreportDefinition();
  // The subreport keeps its records, but none of its sections has anything to print.
  lines.GetSection(AreaKind::Detail)->GetDesignOptions().edit().suppress = true;
  const Ref<PFFormattedPage> page = book.page(1);
  const auto& objects = page->FirstBodySection()->GetObjects();
  REQUIRE(objects.size() == 2);
  CHECK(objects[1]->GetSize() == book.subreport->GetSize());
}

TEST_CASE("A subreport that breaks pages is not blank where its section finds no room") {
  Customers book({{"Ana", 2}, {"Bo", 1}});
  book.paper.cy = Customers::kLine;
  RDReportDefinition& report = book.report.definition();
  must(RemoveObject(report, *book.subreport));
  RDSection& below = report.InsertSection(book.report.details().CreateSection(1));
  // Such a section is dropped if nothing in it prints. Here the name fills page 1, whose paper is
  // one line high, and the subreport finds no room. If that were taken for blank, the orders would
  // be lost.
  below.GetDesignOptions().edit().suppressIfBlank = true;
  RDSubreportObject& orders = book.addSubreport(below);
  Customers::editFormat(orders, [](auto& format) { format.keepTogether = true; });
  orders.GetSubreportDefinition()->GetSection(AreaKind::Detail)->GetDesignOptions().edit().newPageAfter =
      true;
  CHECK(book.read() == "Ana | a1 | a2 | Bo | b1");
}

TEST_CASE("Where there is no record, nothing shows a subreport that belongs to one") {
  for (const bool onDemand : {false, true}) {
    Customers book({});
    RDSection& header = *book.report.definition().GetSection(AreaKind::Report, 0);
    header.SetHeight(Customers::kLine);
    // With no customer there is no name for the link to hand over. So neither orders nor, on
    // demand, the caption "Orders" may show in the header, which does have a line of room.
    book.addSubreport(header).SetOnDemand(onDemand);
    CHECK(book.read() == "");
  }
}

TEST_CASE("Subreports add to a shared variable, and each page can be formatted anew") {
  Customers book({{"Ana", 7}, {"Bo", 6}, {"Cy", 2}});
  for (RDSubreportObject* object : {book.subreport, &book.addSubreport()})
    book.showCount(*object->GetSubreportDefinition()->GetSection(AreaKind::Detail));
  RDSection& footer = *book.report.definition().GetSection(AreaKind::Report, 0, 0, false);
  // The footer may follow the last record directly. But the 15 orders fill three pages of five
  // lines, so it stands on page 4 all the same.
  footer.GetDesignOptions().edit().newPageBefore = false;
  book.show(footer, Customers::addFormula(book.report.definition(), "Total",
                                          "whileprintingrecords; shared numberVar total; "
                                          "'=' + totext(total, 0)"));
  RDSpecialVarFieldDefinition* pageOfPages = nullptr;
  must(book.report.fields().GetSpecialVarField(vrSVTPageNofM, pageOfPages));
  book.show(footer, *pageOfPages);
  const std::string pages = book.read();
  // Two subreports with 15 orders each count to 30. On page 1 the first takes #1 to #5 and the one
  // beside it #6 to #10, so the first goes on with #11 on page 2.
  CHECK(pages ==
        "Ana #1 #2 #3 #4 #5 #6 #7 #8 #9 #10 | #11 #12 #13 #14 Bo #15 #16 #17 #18 #19 #20 | "
        "#21 #22 #23 #24 #25 #26 Cy #27 #28 #29 #30 | =30 Page4of4");
  std::vector<std::string> first;
  for (uint32_t number = 1; number <= 4; ++number) first.push_back(book.wordsOf(number));
  for (uint32_t number : {3, 1, 4, 2}) {
    // Page 3 is asked for first and has to begin with #21 again, although the pages on which the
    // numbers before it were counted are no longer held.
    book.formatter().DropCachedPages();
    CHECK(book.wordsOf(number) == first[number - 1]);
  }
}

TEST_CASE("A subreport that goes on within a record counts on from what the one beside it has counted") {
  Customers book({{"Ana", 4}});
  RDReportDefinition& lines = *book.subreport->GetSubreportDefinition();
  RDSection& first = *lines.GetSection(AreaKind::Detail);
  book.showCount(first);
  // With two sections for each order, this subreport takes 8 numbers and the one beside it 4. Page
  // 1 ends within a3, after #5; the other takes #6 to #9, so the second section of a3 shows #10.
  book.showCount(lines.InsertSection(first.CreateSection(1)), "Second count");
  book.showCount(*book.addSubreport().GetSubreportDefinition()->GetSection(AreaKind::Detail));
  CHECK(book.read() == "Ana #1 #2 #3 #4 #5 #6 #7 #8 #9 | #10 #11 #12");
}

TEST_CASE("Repeated group headers for which a page lacks the room count nothing") {
  const std::pair<int32_t, std::string> cases[] = {{2, "#1 #2 #3 #4 | #5 #6 #7 #8"},
                                                   {5, "#1 | #2 #3 #4 #5 #6 | #7"}};
  for (const auto& [lines, pages] : cases) {
    CAPTURE(lines);
    // Six records with the same name make one group, so after page 1 its header can appear only as
    // a repeated one.
    Customers book({{"Ana", 0}, {"Ana", 0}, {"Ana", 0}, {"Ana", 0}, {"Ana", 0}, {"Ana", 0}});
    RDGroupAreaPair& group = book.report.addGroup(book.report.field("C.Name"));
    group.repeatGroupHeader = true;
    RDSection& header = *group.GetHeaderArea().GetSections()[0];
    book.showCount(header);
    // Two lines of header leave three for records, and the repeated header takes #5. With five
    // lines it would fill page 2 by itself, so it is left out there, and the first record gets #2.
    header.SetHeight(lines * Customers::kLine);
    book.showCount(book.report.details(), "Second count");
    CHECK(book.read() == pages);
  }
}

TEST_CASE("A subreport counts its own pages, each instance for itself") {
  Customers book({{"Ana", 7}, {"Bo", 2}, {"Cy", 7}, {"Di", 4}});
  RDReportDefinition& lines = *book.subreport->GetSubreportDefinition();
  RDSpecialVarFieldDefinition* pageOfPages = nullptr;
  must(lines.GetFieldManager().GetSpecialVarField(vrSVTPageNofM, pageOfPages));
  RDSection& details = *lines.GetSection(AreaKind::Detail);
  while (!details.GetObjects().IsEmpty()) must(RemoveObject(lines, *details.GetObjects()[0]));
  book.show(details, *pageOfPages);
  const std::string pages = book.read();
  // Cy's seven orders begin on the last line of page 2, fill page 3 and end on page 4, which makes
  // three pages. Ana's seven begin at the top of a page and need two.
  CHECK(pages ==
        "Ana Page1of2 Page1of2 Page1of2 Page1of2 Page1of2 | "
        "Page2of2 Page2of2 Bo Page1of1 Page1of1 Cy Page1of3 | "
        "Page2of3 Page2of3 Page2of3 Page2of3 Page2of3 | "
        "Page3of3 Di Page1of1 Page1of1 Page1of1 Page1of1");
  for (uint32_t number : {3, 1, 4, 2}) {
    book.formatter().DropCachedPages();
    // Finds the words of one page within those of all pages. Page 3, formatted first, has to say
    // Page2of3, so it depends on where Cy's orders began.
    CHECK(pages.find(book.wordsOf(number)) != pages.npos);
  }
}

TEST_CASE("A subreport's page numbers restart with the count of the pages that follow") {
  Customers book({{"Ana", 17}});
  RDReportDefinition& lines = *book.subreport->GetSubreportDefinition();
  RDSpecialVarFieldDefinition* pageOfPages = nullptr;
  must(lines.GetFieldManager().GetSpecialVarField(vrSVTPageNofM, pageOfPages));
  book.show(*lines.GetSection(AreaKind::Detail), *pageOfPages);
  RDFormulaFieldDefinition* restarts = nullptr;
  must(lines.GetFieldManager().AddFormulaField(std::string(kUnnamedFormula),
                                               {FLFormulaKind::Format, kFlagAttribute}, restarts));
  // True for a3 alone. The new count begins with the next page, so a4 and a5 still show Page1of1.
  // The 12 orders left, five to a page, make pages 1 to 3 of 3.
  restarts->SetFormulaText("{O.Item} = 'a3'");
  lines.GetSection(AreaKind::Detail)
      ->GetDesignOptions()
      .SetFormula(SectionOption::ResetPageNumberAfter, restarts);
  const std::string pages = book.read();
  CHECK(pages ==
        "Ana a1 Page1of1 a2 Page1of1 a3 Page1of1 a4 Page1of1 a5 Page1of1 | "
        "a6 Page1of3 a7 Page1of3 a8 Page1of3 a9 Page1of3 a10 Page1of3 | "
        "a11 Page2of3 a12 Page2of3 a13 Page2of3 a14 Page2of3 a15 Page2of3 | a16 Page3of3 a17 Page3of3");
}

TEST_CASE("A viewer learns where a subreport stands, and opens it for its record") {
  Customers book({{"Ana", 2}, {"Bo", 1}});
  book.subreport->SetOnDemand(true);
  const DSReportParameters& parameters = *book.formatter().GetParameters();
  const Ref<PFFormattedPage> page = book.page(1);
  // A point 100 to the right of the object's left edge and 100 below its top. On demand a customer
  // takes one line, so Bo's object begins at 240.
  const Point second{book.subreport->GetPosition().x + 100, Customers::kLine + 100};
  DrillDownInfo info;
  must(page->GetObjectInfoAt(parameters, second, info));
  CHECK(info.text == "SR_D_0_H_0_1500_0");
  // The middle of the object: 1500 + 1400 / 2 = 2200 across, and 240 + 120 = 360 down.
  CHECK(*info.place == Point{1500 + 700, Customers::kLine * 3 / 2});

  DSDataSourceBase* source = nullptr;
  Ref<DSReportParameters> own;
  must(page->CallObjectAt(parameters, second, source, own));
  REQUIRE(source);
  // Bo has one order and Ana two, so a count of 1 shows that the source was opened for the record
  // at that point.
  CHECK(source->GetSelectedRecordCount() == 1);
  CHECK(own->Find(*book.subreport->GetSubreportDocument()) != nullptr);
}
