// What a client does to a section just before it is printed.
#include "client/DatabaseFieldDefinition.h"
#include "client/FieldObject.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/TextObject.h"
#include "output/formatting/book.h"
#include "output/formatting/objects/formatted_field.h"
#include "report/bands/layout_edits.h"
#include "report/fields/special_fields.h"
#include "report/text/text_object.h"
#include "support/handles.h"

using namespace vr;
using client::Section;

namespace {

template <class H>
H handleOf(QMObjectWithProxy& object) {
  return client::Object(ComPtr<IDispatch>(object.GetIDispatch(false))).as<H>();
}

// Keeps the report in its printing state for a scope, also when a failed REQUIRE leaves it early.
// It holds only a reference, so it must be declared after the Book whose document it uses.
struct Printing {
  explicit Printing(RDReportDocument& report) : report_(report) { report.BeginPrintFormatting(); }
  ~Printing() { report_.EndPrintFormatting(); }
  RDReportDocument& report_;
};

// Makes the change for each record that is formatted, or once in the design.
client::Listening changed(const Section& details, bool inEvent,
                          const std::function<void(const client::Object&)>& change) {
  // The caller has to keep the returned Listening for as long as the handler is to be told.
  if (inEvent) return details.onFormat(change);
  // In the design there is no event, so the change gets an empty object and must not use its
  // argument.
  change({});
  return {};
}

}  // namespace

// Each of the first five records triggers a different change, chosen by its amount. The handler
// never undoes one, so a change that outlived its record would shift or colour the records after
// it.
TEST_CASE("What a handler changes holds for one printing of the section, and leaves the design alone") {
  Book book;
  const Section details = handleOf<Section>(book.details());
  const client::FieldObject item = details.ReportObjects()[1].as<client::FieldObject>();
  const client::DatabaseFieldDefinition amount =
      handleOf<client::DatabaseFieldDefinition>(book.report.field("T.Amount"));
  // Held for the whole test, as the handler reads the value of Amount. The test on highlighting
  // shows that field in the section and makes no such reference.
  const FieldReference used(nullptr, &book.report.field("T.Amount"));
  book.formatter();  // has read the records
  // The saved design, the modified flag and the list of changes are taken or cleared only after
  // the records were read and before printing starts, so that whatever differs later was caused by
  // the handler.
  const std::string design = book.report.save();
  book.report.document().SetModified(false);
  book.report.changes.clear();

  const auto listening = details.onFormat([&](const client::Object&) {
    switch (int(amount.Value().number())) {
      case 1: details.setHeight(3 * Book::kLine); break;
      case 2: item.setTop(Book::kLine); break;  // The section grows with it.
      case 3: details.setBackColor(0x00FF00); break;
      case 4: details.setSuppress(true); break;
      case 5: details.setHeight(0); break;  // No lower than its objects reach.
    }
  });
  // Tall enough for the eight records to fit on page 1, the only page examined.
  book.paper.cy = 20 * Book::kLine;
  std::vector<int32_t> lines;
  {
    const Printing printing(book.report.document());
    for (const Point& place : book.placesOf(book.details())) lines.push_back(place.y);
    for (auto& placed : book.page(1)->GetSections())
      if (&placed->GetSection() == &book.details() && placed->GetOptions())
        CHECK((placed->GetOptions()->backColor == Color{0x00FF00}) ==
              (placed->position.y == 6 * Book::kLine));
  }
  CHECK(lines == std::vector<int32_t>{1, 4, 6, 9, 10, 11, 14});
  CHECK(book.report.changes == std::vector<int32_t>{});
  CHECK(!book.report.document().IsModified());
  CHECK(book.report.save() == design);
}

// The handler of the first footer section colours it at odd tellings only. Being told twice for
// one page would therefore show in the count and also shift the colours of the pages that follow.
TEST_CASE("A page footer that is made again, as a text has grown too far, tells its handlers once") {
  Book book;
  book.paper.cy = 7 * Book::kLine;
  const auto [first, second] = book.fillPageFooter();
  const Section footer = handleOf<Section>(first), below = handleOf<Section>(second);
  int told = 0, toldBelow = 0;
  const auto listening = footer.onFormat([&](const client::Object&) {
    if (++told % 2) footer.setBackColor(0x00FF00);
  });
  const auto listeningBelow = below.onFormat([&](const client::Object&) { ++toldBelow; });
  const Printing printing(book.report.document());
  CHECK(book.read() == "A a1 a2 a3 /A 1& $ | B b1 b2 b3 b4 1& $ | /B C c1 /C 1& $");
  CHECK(told == 3);
  CHECK(toldBelow == 3);
  // Tellings 1, 2 and 3 belong to pages 1, 2 and 3, so the footer is green on 1 and 3 and plain on
  // 2.
  for (const uint32_t page : {1, 2, 3})
    for (const auto shown = book.page(page); auto& placed : shown->GetSections())
      if (&placed->GetSection() == &first)
        CHECK((placed->GetOptions()->backColor == Color{0x00FF00}) == (page % 2 == 1));
}

// Highlighting and handler both set the looks of one field. Whatever the handler leaves alone must
// still come from the highlighting, property by property.
TEST_CASE("A field stays highlighted while a handler changes its looks, but for what the handler has set") {
  constexpr Color kRed{0x0000FF}, kYellow{0x00FFFF}, kGreen{0x00FF00}, kBlue{0xFF0000};
  Book book({"a1", "a2", "a3", "a4", "a5", "a6"});
  book.paper.cy = 20 * Book::kLine;
  RDFieldObject& shown = book.show(book.details(), book.report.field("T.Amount"));
  // Holds for amounts above 1, so record 1 is the one that is not highlighted.
  must(shown.SetHighlightingConditions({{.comparison = HighlightComparison::Greater,
                                         .value1 = "1",
                                         .border = 2,
                                         .fontColour = kRed,
                                         .backColour = kYellow}}));
  const auto field = handleOf<client::FieldObject>(shown);
  const auto amount = handleOf<client::DatabaseFieldDefinition>(book.report.field("T.Amount"));
  book.formatter();  // has read the records
  const auto listening = handleOf<Section>(book.details()).onFormat([&](const client::Object&) {
    switch (int(amount.Value().number())) {
      case 1:
      // The border's colour is not among the looks noted below; record 2 shows that setting it
      // leaves the highlighted font, background and lines in place.
      case 2: field.setBorderColor(uint32_t(kGreen)); break;
      case 3: field.setBackColor(uint32_t(kGreen)); break;
      case 4: field.setTextColor(uint32_t(kBlue)); break;
      case 5: field.setTopLineStyle(vrLSDoubleLine); break;
    }
  });
  const Printing printing(book.report.document());
  std::string looks;
  for (auto& section : book.page(1)->GetSections())
    for (auto& object : section->GetObjects())
      if (&object->GetReportObject() == &shown) {
        // The cast relies on the test above, which lets through only what was formatted from the
        // field object shown.
        const Color font = static_cast<const PFFormattedFieldObject&>(*object).GetFontColour()->colour;
        const RDAdornmentTypeInstance& border = *object->GetBorderInstance();
        for (const Color colour : {font, border.backColour})
          looks += colour == kRed      ? "red "
                   : colour == kYellow ? "yellow "
                   : colour == kGreen  ? "green "
                   : colour == kBlue   ? "blue "
                                       : "- ";
        // Each record adds its font colour, background, and the styles of its top and left lines,
        // with a dash for a colour not named here.
        looks += std::to_string(border.topLineStyle) + std::to_string(border.leftLineStyle) + ", ";
      }
  // Record 3 loses only its yellow background and record 4 only its red font. Record 5 has a
  // double top line, 2, beside the highlighted left line, 1. Record 6 is untouched by the handler
  // and shows the highlighting in full.
  CHECK(looks == "- - 00, red yellow 11, red green 11, blue yellow 11, red yellow 21, red yellow 11, ");
}

// The same steps run once on the design and once for each record. The positions of both rounds go
// into one list, so they can be compared with each other without knowing how much room the frame
// takes.
TEST_CASE("The place that a handler gives counts from the frame that it has set, as in the design") {
  std::vector<int32_t> tops;
  for (const bool inEvent : {false, true}) {
    Book book;
    const Section details = handleOf<Section>(book.details());
    const client::FieldObject item = details.ReportObjects()[1].as<client::FieldObject>();
    const auto place = [&](const client::Object&) {
      // The line is set before the top, so the 40 is given to a field that already has its frame.
      // Top must answer 40 again, although the formatted field lies lower.
      item.setTopLineStyle(vrLSDoubleLine);
      item.setTop(40);
      CHECK(item.Top() == 40);
    };
    const client::Listening listening = changed(details, inEvent, place);
    book.formatter();  // has read the records
    const Printing printing(book.report.document());
    for (auto& placed : book.page(1)->GetSections())
      if (&placed->GetSection() == &book.details()) tops.push_back(placed->GetObjects()[0]->GetPosition().y);
  }
  // Guards the call of front on an empty list, and makes sure that there is something to compare.
  REQUIRE(tops.size() > 2);
  CHECK(tops.front() > 40);
  CHECK(std::ranges::count(tops, tops.front()) == ptrdiff_t(tops.size()));
}

// Each round writes the place and height of page 1's sections into one string, the first with the
// frame in the design and the second with it set by the handler. A break at another spot changes
// the string.
TEST_CASE("Pages break alike whether a frame is designed or set by a handler") {
  std::vector<std::string> pages;
  for (const bool inEvent : {false, true}) {
    Book book;
    const Section details = handleOf<Section>(book.details());
    details.setHeight(5 * Book::kLine);
    // Lets a record be divided between pages, so that the break can fall inside a section whose
    // frame counts.
    details.setKeepTogether(false);
    const auto frame = [&](const client::Object&) {
      for (const client::Object& object : details.ReportObjects())
        object.as<client::FieldObject>().setTopLineStyle(vrLSDoubleLine);
    };
    const client::Listening listening = changed(details, inEvent, frame);
    book.formatter();                       // has read the records
    book.paper.cy = 11 * Book::kLine + 50;  // Less than the frame would stand below the last whole record.
    const Printing printing(book.report.document());
    std::string& places = pages.emplace_back();
    for (auto& section : book.page(1)->GetSections())
      places += std::to_string(section->position.y) + "+" + std::to_string(section->size.cy) + " ";
  }
  CHECK(pages[0] == pages[1]);
}

// The header of page 1 already prints the total, which is known only once the pages have been laid
// out to the end. What the handler suppresses has to come out the same in that count and in the
// printing.
TEST_CASE("Pages break at the same records when they are counted first") {
  Book book;
  RDSpecialVarFieldDefinition* count = nullptr;
  must(book.report.fields().GetSpecialVarField(vrSVTTotalPageCount, count));
  book.show(book.pageHeader(), *count);
  const Section details = handleOf<Section>(book.details());
  const client::DatabaseFieldDefinition amount =
      handleOf<client::DatabaseFieldDefinition>(book.report.field("T.Amount"));
  const FieldReference used(nullptr, &book.report.field("T.Amount"));
  // Even amounts vanish: of the eight records a2, b1, b3 and c1, numbers 2, 4, 6 and 8, are left
  // out.
  const auto listening = details.onFormat(
      [&](const client::Object&) { details.setSuppress(int(amount.Value().number()) % 2 == 0); });
  const Printing printing(book.report.document());
  CHECK(book.read() == "3.00 A a1 a3 /A | 3.00 B b2 b4 /B | 3.00 C /C");
}

TEST_CASE("A text that a handler calls a duplicate is not printed again") {
  for (const bool inEvent : {false, true}) {
    CAPTURE(inEvent);
    Book book;
    FontRef font = book.report.definition().GetFontManager()->GetFont({.face = "Courier New", .size = 200});
    auto made = RDTextObject::CreateWithText(&book.details(), "new", font.get());
    // The section takes over the text; the reference stays usable because the book outlives it.
    // The text stands one width to the right, beside the record's own item.
    RDTextObject& text =
        static_cast<RDTextObject&>(InsertObject(book.report.definition(), std::move(made), book.details(),
                                                {Book::kWidth, 0, 2 * Book::kWidth, Book::kLine}));
    book.formatter();
    const Section details = handleOf<Section>(book.details());
    if (!inEvent) text.SetSuppressIfDuplicated(true);
    const auto listening = details.onFormat([&](const client::Object&) {
      // Set again for each record, as a handler's change holds for one printing of the section
      // only. The design keeps the option off in this round.
      if (inEvent) handleOf<client::TextObject>(text).setSuppressIfDuplicated(true);
    });
    book.paper.cy = 20 * Book::kLine;
    const Printing printing(book.report.document());
    CHECK(book.read() == "A a1 new a2 a3 /A B b1 b2 b3 b4 /B C c1 /C");
  }
}

// Suppressing duplicates must compare the text as the handler left it, not the one in the design.
TEST_CASE("A text that a handler gives to some records is no duplicate of another") {
  Book book;
  const FontRef font = book.report.definition().GetFontManager()->GetFont({.face = "Courier New"});
  RDTextObject& text = static_cast<RDTextObject&>(
      InsertObject(book.report.definition(), RDTextObject::CreateWithText(&book.details(), "new", font.get()),
                   book.details(), {Book::kWidth, 0, 2 * Book::kWidth, Book::kLine}));
  text.SetSuppressIfDuplicated(true);
  const auto amount = handleOf<client::DatabaseFieldDefinition>(book.report.field("T.Amount"));
  const FieldReference used(nullptr, &book.report.field("T.Amount"));
  book.formatter();  // has read the records
  book.paper.cy = 20 * Book::kLine;
  {
    const auto listening = handleOf<Section>(book.details()).onFormat([&](const client::Object&) {
      const int number = int(amount.Value().number());
      // Records 3 and 8 are a3 and c1. The text returns at a3 because it now differs, at b1
      // because it is "new" again after "old", and at c1 once more; in between it repeats and is
      // left out.
      if (number == 3 || number == 8) handleOf<client::TextObject>(text).SetText("old");
    });
    const Printing printing(book.report.document());
    CHECK(book.read() == "A a1 new a2 a3 old /A B b1 new b2 b3 b4 /B C c1 old /C");
  }
  // Comes after the block has ended both the printing and the listening, so the second reading is
  // made without the handler: "new" then stands beside a1 alone, and no "old" remains.
  book.report.document().ResetFormatters(false);
  const Printing printing(book.report.document());
  CHECK(book.read() == "A a1 new a2 a3 /A B b1 b2 b3 b4 /B C c1 /C");
}
