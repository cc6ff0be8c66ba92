// A page drawn from its stream looks as the formatted page does.
#include <set>

#include "olap/grid/section_heading.h"
#include "output/content/page_content_stream.h"
#include "output/content/page_picture.h"
#include "output/content/page_reader_api.h"
#include "output/content/page_text.h"
#include "output/formatting/book.h"
#include "output/formatting/objects/sheet.h"
#include "output/formatting/subreport/customers.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/metafile.h"
#include "report/definition/formatted_report.h"
#include "report/objects/drawing_object.h"
#include "report/text/text_object.h"
#include "support/cross_tab.h"
#include "support/folder.h"
#include "support/olap_grid.h"
#include "support/orders_pages.h"
#include "support/stream_look.h"

using namespace vr;

namespace {

struct DesignedBook : Book {
  using Book::Book;

  // The text lies one line below the top, and the section grows to kLine plus the height of the
  // text but never shrinks. Who moves the object further down afterwards has to set the height of
  // the section too. The section owns the object; the reference is for further changes.
  RDTextObject& write(RDSection& in, std::string_view text, Size size, int32_t alignment = vrDefaultAlign) {
    LogicalFont* font = report.definition().GetFontManager()->GetFont({.face = "Arial", .size = 180});
    auto& object = static_cast<RDTextObject&>(
        in.AddObject(RDTextObject::CreateWithText(&in, text, font, rgb(0, 0, 200))));
    object.SetPosition({100, kLine});
    object.SetSize(size);
    object.GetParagraphs()[0]->EditFormat().alignment = alignment;
    in.SetHeight(std::max(in.GetHeight(), kLine + size.cy));
    return object;
  }
};

// A grid whose colours lie over each other, and its rows go on over several pages.
RDCrossTabObject& addGrid(DesignedBook& book, int32_t lineWidth) {
  RDSection& footer = book.section(AreaKind::Report, false);
  RDCrossTabObject& grid = addCrossTab(
      footer, {.rows = {"T.Group", "T.Item"}, .columns = {"T.Group"}, .summaries = {{"T.Amount"}}}, {100, 0});
  RDGridLines& lines = grid.GetStyle().options.lines;
  // Each kind of line gets its own green, 10 times its number, with red 0 and blue 200. Tests
  // below find lines in the drawn pixels by this, so the formula here and their colour checks must
  // change together.
  for (size_t kind = 0; kind < kGridLineKindCount; ++kind) {
    lines.SetLineWidth(GridLineKind(kind), lineWidth);
    lines.SetLineColour(GridLineKind(kind), rgb(0, uint8_t(10 * kind), 200));
  }
  // The groups get blue 90 and a red of 250 or 200, which keeps their areas apart from the lines
  // with blue 200.
  for (Axis axis : kAxes)
    for (size_t level = 0; level < 2; ++level)
      grid.GetDefinition().GetAt(axis, level)->colour = rgb(uint8_t(250 - 50 * level), uint8_t(axis), 90);
  grid.Layout();
  book.paper = {9000, 12 * Book::kLine};
  return grid;
}

// An object that is drawn, and written as a picture: red, with a green quarter.
struct Painted : PFFormattedObject {
  explicit Painted(RDReportObject& object) : PFFormattedObject(object) {
    must(ResolveFormats({}));
    takeDesignBounds();
    UpdateBounds();
  }
  void DrawContent(QMDrawContext& context, const Rect&, Point offset) override {
    const Rect all = GetRect().moved(offset);
    const Brush red{BrushStyle::Solid, rgb(255, 0, 0)}, green{BrushStyle::Solid, rgb(0, 255, 0)};
    context.FillRect(all, &red);
    context.FillRect({all.left, all.top, all.left + all.width() / 2, all.top + all.height() / 2}, &green);
  }
  // Registering comes before saving: Save asks for the index of the picture, and it has one only
  // after AddPicture.
  void RegisterResources(PageContentWriter& stream) override {
    PFFormattedObject::RegisterResources(stream);
    stream.AddPicture(*this);
  }
  ErrorCode Save(PageContentWriter& stream, Point offset) override {
    if (auto e = stream.BeginRecord(64, stream.DefaultVersion, 2)) return e;
    if (auto e = SaveCommon(stream, offset)) return e;
    if (auto e = stream.WriteCompactShort(stream.GetPictureIndex(*this))) return e;
    if (auto e = saveTexts(stream)) return e;
    return stream.EndRecord();
  }
};

// An inch that shows a picture, or a part of one: the rest lies on other pages.
struct Framed : PFFormattedObject {
  Framed(RDReportObject& object, const Bitmap& picture, Rect place)
      : PFFormattedObject(object), picture(picture), place(place) {
    must(ResolveFormats({}));
    takeDesignBounds();
    // The object stays an inch square whatever the size of its picture, so place may reach beyond
    // it on each side and only the overlap is seen.
    size_ = {1440, 1440};
    UpdateBounds();
  }
  void DrawContent(QMDrawContext& context, const Rect&, Point offset) override {
    context.GetDC()->DrawBitmap(picture, context.TwipsRectToDevice(place.moved(GetPosition() + offset)),
                                {0, 0, picture.width(), picture.height()});
  }
  // Writes nothing and reports success; the test that uses this type copies the picture straight
  // from the object. That bitmap is held by reference and must outlive the object.
  ErrorCode Save(PageContentWriter&, Point) override { return 0; }
  const Bitmap& picture;
  const Rect place;
};

// An object that shows a page of another report.
struct Holder : PFFormattedObject, SubreportOnPage {
  // The Ref keeps the inner page alive for as long as this object, and the same page may be held
  // by several of them.
  Holder(RDReportObject& object, Ref<PFFormattedPage> page)
      : PFFormattedObject(object), page(std::move(page)) {
    must(ResolveFormats({}));
    takeDesignBounds();
    size_.cy = 2000;
    UpdateBounds();
  }
  RDReportDefinition& GetSubreportOnPage() const override {
    return page->GetFormattedReport().GetDefinition();
  }
  PFFormattedPage* GetPageOfSubreport() const override { return page.get(); }
  void DrawContent(QMDrawContext& context, const Rect&, Point offset) override {
    page->Draw(context, GetPosition() + offset);
  }
  void RegisterResources(PageContentWriter& stream) override {
    PFFormattedObject::RegisterResources(stream);
    stream.AddSubreportObject(*this);
  }
  ErrorCode Save(PageContentWriter& stream, Point offset) override {
    if (auto e = stream.BeginRecord(66, stream.DefaultVersion, 2)) return e;
    if (auto e = SaveCommon(stream, offset)) return e;
    if (auto e = stream.WriteCompactShort(0)) return e;
    if (auto e = stream.WriteCompactShort(stream.GetSubreportObjectIndex(*this))) return e;
    if (auto e = saveTexts(stream)) return e;
    if (auto e = stream.WriteStringInCharset("")) return e;
    return stream.EndRecord();
  }
  Ref<PFFormattedPage> page;
};

template <class Change>
void editNumbers(RDFieldObject& object, Change change) {
  // Number and currency formats get the same change, so a test need not know by which of them its
  // field is shown.
  Sheet::editFieldFormat(object, [&](RDFieldFormat& format) {
    change(format.number.edit());
    change(format.currency.edit());
  });
}

// Room for 16 letters, and for 14 in a first line.
void justify(RDFieldObject& object) {
  object.SetSize({2000, 3 * Book::kLine});
  Book::letGrow(object);
  Sheet::editFormat(object, [](auto& format) { format.horAlignment = vrJustified; });
  Sheet::editFieldFormat(object, [](RDFieldFormat& format) {
    format.string.edit().leftIndent = 60;
    format.string.edit().firstLineIndent = 140;
  });
}

constexpr char kWords[] = "The quick brown fox jumps over the lazy dog and then it sleeps until noon";

void goOnFromTheRight(DesignedBook& book) {
  // A section that is kept together would move to the next page whole, and the text would not be
  // split at all.
  book.options(book.details()).keepTogether = false;
  // The three Hebrew letters at the start make the whole sentence run from right to left. What
  // goes on to the next page has only Latin words, so its direction must come from the beginning
  // and not from its own letters.
  std::string words = "\u05d0\u05d1\u05d2";
  for (int word = 0; word < 16; ++word) words += " one,";
  Book::letGrow(book.show(book.details(), "'" + words + "'"), false);
}

void linesOnDemand(Customers& book) {
  book.subreport->SetOnDemand(true);
  // The caption breaks once with both control characters and once with chr(10) alone. For a
  // customer Ana its lines are Orders, of Ana, and one that starts with a very long word, which
  // has to be split inside if the box is narrower.
  book.subreport->SetOnDemandCaptionFormula(
      book.report.conditional(kTextAttribute,
                              "'Orders' + chr(13) + chr(10) + 'of ' + {C.Name} + chr(10) + "
                              "'Ordersinonewordwithoutanyblank are here'"));
}

}  // namespace

// Each case changes a new book and expects an empty text from differenceOfStreams, which stands
// for no difference. Cases named the same as paragraphs repeat the one before them with
// vrAllowComplexFieldFormatting, so both ways of writing a field have to look like the formatted
// page.
TEST_CASE("A page drawn from its stream has the same letters and shapes in the same places") {
  const struct {
    const char* what;
    void (*design)(DesignedBook&);
    uint32_t valueFormats = 0;
  } cases[] = {
      {"fields",
       [](DesignedBook&) {
       }},
      {"numbers, with signs and symbols at either end",
       [](DesignedBook& b) {
         for (const VRCurrencySymbolType type : {vrCSTFixedSymbol, vrCSTFloatingSymbol})
           for (const VRCurrencyPositionType place :
                {vrLeadingCurrencyInsideNegative, vrTrailingCurrencyOutsideNegative})
             editNumbers(b.show(b.details(), "-1234.5 * {T.Amount}"), [&](auto& format) {
               format.currencySymbolType = type;
               format.currencyPositionType = place;
             });
       }},
      {"a number that does not fit",
       [](DesignedBook& b) {
         editNumbers(b.show(b.details(), "123456789012.25"), [](auto& f) { f.allowFieldClipping = false; });
       }},
      {"one in the middle, with a symbol behind it",
       [](DesignedBook& b) {
         for (const char* number : {"12345", "123456", "1234567", "12345678"}) {
           RDFieldObject& shown = b.show(b.details(), number);
           editNumbers(shown, [](auto& format) {
             format.allowFieldClipping = false;
             format.currencySymbolType = vrCSTFloatingSymbol;
             format.currencyPositionType = vrTrailingCurrencyInsideNegative;
           });
           Sheet::editFormat(shown, [](auto& format) { format.horAlignment = vrHorCenterAlign; });
         }
       }},
      {"in the middle, and at the right",
       [](DesignedBook& b) {
         Sheet::editFormat(b.show(b.details(), "'m'"),
                           [](auto& format) { format.horAlignment = vrHorCenterAlign; });
         Sheet::editFormat(b.show(b.details(), "'r'"),
                           [](auto& format) { format.horAlignment = vrRightAlign; });
       }},
      {"a memo over three pages",
       [](DesignedBook& b) {
         b.showNotes(b.details(), false);
       }},
      {"the same as paragraphs", [](DesignedBook& b) { b.showNotes(b.details(), false); },
       vrAllowComplexFieldFormatting},
      {"with the values", [](DesignedBook& b) { b.show(b.details(), "{T.Amount} / 4"); },
       vrIncludeFieldValues},
      {"a text, aligned in each way",
       [](DesignedBook& b) {
         b.paper.cy = 20 * Book::kLine;
         for (int32_t alignment = vrDefaultAlign; alignment <= vrJustified; ++alignment)
           b.write(b.details(), kWords, {2200, 900}, alignment).SetPosition({alignment * 2300, Book::kLine});
       }},
      {"a text with a field and with tabs",
       [](DesignedBook& b) {
         // Three tabs meet two stops: b ends at the stop of 900, the point of 12.50 stands at
         // 2000, and c comes behind the last stop. The negative indent lets the first line hang
         // out to the left of the others.
         RDTextObject& text = b.write(b.details(), "a\tb\t12.50\tc", {4000, 300});
         ParagraphFormat& format = text.GetParagraphs()[0]->EditFormat();
         format.AddTabStop({900, TabAlignment::Right});
         format.AddTabStop({2000, TabAlignment::Decimal});
         format.leftIndent = 200;
         format.firstLineIndent = -100;
       }},
      {"a text over several pages",
       [](DesignedBook& b) {
         std::string lines = kWords;
         for (int line = 0; line < 12; ++line)
           lines += "\r" + std::string(kWords).substr(0, size_t(line) * 5 + 1);
         RDTextObject& text = b.write(b.details(), lines, {2500, 400}, vrHorCenterAlign);
         Sheet::editFormat(text, [](auto& format) {
           format.canGrow = true;
           format.keepTogether = false;
         });
         b.options(b.details()).keepTogether = false;
       }},
      {"words that run from right to left",
       [](DesignedBook& b) {
         b.write(b.details(), "one \u05d0\u05d1\u05d2 two \u05d3\u05d4\u05d5 three", {4000, 300});
         b.show(b.details(), "'\u05d0\u05d1\u05d2 1'");
       }},
      {"a sentence from the right that goes on with other letters at the next page", goOnFromTheRight},
      {"the same as paragraphs", goOnFromTheRight, vrAllowComplexFieldFormatting},
      {"line breaks, behind which a text may run the other way",
       [](DesignedBook& b) {
         // The five lines start with Latin letters, Hebrew letters or digits. Brackets and commas
         // have no direction of their own and take it from what is around them, so a line break
         // must cut off the influence of the line before.
         b.write(b.details(), "one (two)\r\u05d0\u05d1 (one)\r3.5-\r12 (\u05d0)\rthree, (\u05d0)",
                 {4000, 1500});
         b.paper.cy = 20 * Book::kLine;
       }},
      {"a justified line that ends in a box, of which the next page has the rest",
       [](DesignedBook& b) {
         // The low paper cuts the field, 340 high, between two pages. keepTogether has to be off
         // for the section and the field alike, since either would hold the box whole.
         b.paper.cy = 850;
         b.options(b.details()).keepTogether = false;
         RDFieldObject& field = b.show(b.details(), "'a quick fox and a dog'");
         field.SetSize({2000, 340});
         b.details().SetHeight(340);
         Sheet::editFormat(field, [](auto& format) {
           format.horAlignment = vrJustified;
           format.keepTogether = false;
         });
       },
       vrAllowComplexFieldFormatting},
      {"brackets between them, also in a line without any",
       [](DesignedBook& b) {
         b.paper = {12000, 80 * Book::kLine};
         // Each text gets a row of boxes, one for an alignment, and top moves on by their height
         // of 1500. After three texts it is 4500, which SetHeight needs, because write has only
         // made room for a box one line below the top.
         int32_t top = 0;
         for (const char* words :
              {"\u05d0\u05d1 (\u05d2\u05d3) [12] (one) <\u05d4>", "see (\u05d0\u05d1) [2]",
               "\u0627\u0628 (\u062a) \u00ab12\u00bb (one two three) {four (five)}"}) {
           for (int32_t alignment = vrLeftAlign; alignment <= vrJustified; ++alignment)
             b.write(b.details(), words, {1500, 1500}, alignment).SetPosition({alignment * 2300, top});
           top += 1500;
         }
         b.details().SetHeight(top);
         b.show(b.details(), "'\u05d0\u05d1 (\u05d2\u05d3) (one)'");
       }},
      {"a word wider than its box, wide gaps, and two directions, aligned in each way",
       [](DesignedBook& b) {
         b.paper = {12000, 80 * Book::kLine};
         int32_t top = 0;
         // The first text has a word wider than the box of 1500 and runs of several blanks. The
         // other two change direction within the text, one starting with Latin and one with Hebrew
         // letters.
         for (const char* words :
              {"averyveryverylongwordindeed and   some   more   words   here",
               "one \u05d0\u05d1\u05d2 two \u05d3\u05d4\u05d5 three and \u05d0\u05d1\u05d2 more",
               "\u05d0\u05d1\u05d2 123 abc \u05d3\u05d4\u05d5 def"}) {
           for (int32_t alignment = vrLeftAlign; alignment <= vrJustified; ++alignment)
             b.write(b.details(), words, {1500, 2000}, alignment).SetPosition({alignment * 2300, top});
           top += 2000;
         }
         b.details().SetHeight(top);
       }},
      {"a memo at the right",
       [](DesignedBook& b) {
         Sheet::editFormat(b.showNotes(b.details(), false),
                           [](auto& format) { format.horAlignment = vrRightAlign; });
       }},
      {"a justified memo with line breaks",
       [](DesignedBook& b) {
         Sheet::editFormat(b.showNotes(b.details(), false),
                           [](auto& format) { format.horAlignment = vrJustified; });
       }},
      {"the same as paragraphs",
       [](DesignedBook& b) {
         Sheet::editFormat(b.showNotes(b.details(), false),
                           [](auto& format) { format.horAlignment = vrJustified; });
       },
       vrAllowComplexFieldFormatting},
      {"justified lines before a word without room, a wrapped tab, and East Asian letters",
       [](DesignedBook& b) {
         b.paper = {12000, 40 * Book::kLine};
         for (const char* text : {"'the quick brown' + Chr (13) + 'consequently it sleeps now'",
                                  "'the quick fox' + Chr (9) + 'jumps over it and sleeps'",
                                  "'\u65e5\u672c\u8a9e\u306e' + Chr (13) + "
                                  "'\u6587\u5b57\u5217\u306f\u9577\u3044\u306e\u3067\u6298\u308a'"})
           justify(b.show(b.details(), text));
       }},
      {"a text with indents, in the middle",
       [](DesignedBook& b) {
         b.paper.cy = 40 * Book::kLine;
         RDFieldObject& field = b.show(b.details(), "'the words of a text that needs several lines'");
         field.SetSize({2000, 1200});
         b.details().SetHeight(1200);
         Sheet::editFormat(field, [](auto& format) { format.horAlignment = vrHorCenterAlign; });
         // The indents move the middle: it lies between 200 at the left and 1900 at the right,
         // which is 1050 and not the 1000 of the box itself. The first line is shifted once more
         // by its own indent.
         Sheet::editFieldFormat(field, [](RDFieldFormat& format) {
           auto& text = format.string.edit();
           text.leftIndent = 200;
           text.rightIndent = 100;
           text.firstLineIndent = 60;
         });
       }},
      {"a cross-tab with thin lines",
       [](DesignedBook& b) {
         addGrid(b, 0);
       }},
      {"a cross-tab with wide lines",
       [](DesignedBook& b) {
         addGrid(b, 60);
       }},
      {"a cross-tab with wide lines at its labels, which its cells lack",
       [](DesignedBook& b) {
         RDGridLines& lines = addGrid(b, 60).GetStyle().options.lines;
         for (size_t kind = 0; kind < kGridLineKindCount; ++kind)
           if (kGridLineKinds[kind].band == GridBand::Cells) lines.SetDrawLine(GridLineKind(kind), false);
       }},
      {"a cross-tab with indented labels, as paragraphs",
       [](DesignedBook& b) { addGrid(b, 0).GetStyle().options.indentRowLabels = true; },
       vrAllowComplexFieldFormatting},
      {"an OLAP grid, and its heading with a frame of its own",
       [](DesignedBook& b) {
         // Static, because the pages are formatted only after this function has returned, and the
         // grid still needs the cube then.
         static const Star star;
         RDOlapGridObject& grid = addOlapGrid(
             b.section(AreaKind::Report, false), star,
             {.rows = {{"Region", 1, 2}}, .columns = {{"Date"}}, .heading = {"Product"}}, {100, 0});
         Sheet::editBorder(*grid.GetHeading(), [](auto& border) {
           border.SetLineStyles(vrLSSingleLine);
           border.backColour = rgb(200, 255, 255);
         });
         grid.Layout();
         b.paper = {9000, 20 * Book::kLine};
       }},
      {"letters in cells",
       [](DesignedBook& b) {
         Sheet::editFieldFormat(b.show(b.details(), "'cells'"),
                                [](RDFieldFormat& format) { format.string.edit().characterSpacing = 200; });
       },
       vrAllowComplexFieldFormatting},
      {"letters in cells from right to left, at the right, and turned",
       [](DesignedBook& b) {
         b.paper = {12000, 40 * Book::kLine};
         // The angle also moves the field: it starts at 4000 for 0 and at 6700 for 270. A box of
         // 2400 that starts at 4000 ends at 6400, so the two stay apart.
         for (uint16_t angle : {0, 270}) {
           RDFieldObject& field = b.show(b.details(), "'some cells \u05d0\u05d1\u05d2 in lines'");
           field.SetPosition({4000 + angle * 10, 0});
           field.SetSize({2400, 400});
           Sheet::editFieldFormat(field,
                                  [](RDFieldFormat& format) { format.string.edit().characterSpacing = 200; });
           Sheet::editFormat(field, [&](auto& format) {
             format.canGrow = true;
             format.horAlignment = vrRightAlign;
             format.rotation = angle;
           });
         }
       },
       vrAllowComplexFieldFormatting},
      {"turned",
       [](DesignedBook& b) {
         b.paper.cy = 20 * Book::kLine;
         for (uint16_t angle : {90, 270}) {
           RDTextObject& text = b.write(b.details(), "up and down", {900, 1500});
           text.SetPosition({angle * 10, Book::kLine});
           Sheet::editFormat(text, [&](auto& format) { format.rotation = angle; });
         }
         RDFieldObject& field = b.show(b.header(), "'turned'");
         field.SetSize({300, 1200});
         b.header().SetHeight(1200);
         Sheet::editFormat(field, [](auto& format) { format.rotation = 90; });
       }},
      {"turned, in a box that must grow",
       [](DesignedBook& b) {
         b.paper.cy = 40 * Book::kLine;
         RDTextObject& text = b.write(b.details(), kWords, {600, 900});
         Sheet::editFormat(text, [](auto& format) {
           format.canGrow = true;
           format.rotation = 90;
         });
       }},
      {"turned by a formula, or let grow by one",
       [](DesignedBook& b) {
         b.paper.cy = 40 * Book::kLine;
         // Each call adds a text with one attribute set by a formula, placed by the number of that
         // attribute; steps of 1000 suffice for boxes 900 wide. The format is changed in a copy
         // and takes effect with SetObjectFormat.
         const auto writeWith = [&](ObjectAttribute attribute, auto formula) {
           RDTextObject& text = b.write(b.details(), kWords, {900, 1500});
           text.SetPosition({int32_t(attribute) * 1000, Book::kLine});
           RDReportObjectFormat format = *text.GetObjectFormat();
           format.SetFormula(attribute, std::move(formula));
           must(text.SetObjectFormat(format));
         };
         writeWith(ObjectAttribute::CanGrow, b.report.conditional(kFlagAttribute, "true"));
         writeWith(ObjectAttribute::Rotation, b.report.conditional(kNumberAttribute, "90"));
       }},
      {"borders, backgrounds, lines and boxes",
       [](DesignedBook& b) {
         b.options(b.details()).backColor = rgb(255, 255, 200);
         Sheet::editBorder(b.show(b.details(), "'x'"), [](auto& border) {
           border.SetLineStyles(vrLSDoubleLine);
           border.backColour = rgb(200, 255, 255);
           border.dropShadow = border.keepsGap = true;
         });
         // The box begins in the header and ends in the footer, so it runs across the details
         // between them and no single section holds all of it.
         b.header().AddObject(std::make_unique<RDBoxObject>(
             DrawingSpan{&b.header(), {50, 0}, &b.footer(), {2000, Book::kLine}}, DrawingPen{}, kNoColour,
             false));
         b.details().AddObject(std::make_unique<RDLineObject>(
             DrawingSpan{&b.details(), {0, 200}, &b.details(), {3000, 200}}, DrawingPen{.thickness = 40}));
       }},
      {"in columns",
       [](DesignedBook& b) {
         b.inColumns(ReportKind::MultipleColumns, true);
       }},
  };
  // The long first line is followed by twelve short ones, 0 more to 11 more, each behind a line
  // break. Cases that show the notes need this length to pass over several pages.
  std::string notes = kWords;
  for (int line = 0; line < 12; ++line) notes += "\r\n" + std::to_string(line) + " more";
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    DesignedBook book({"a1", "a2", "b1"}, notes);
    c.design(book);
    CHECK(differenceOfStreams(book, c.valueFormats) == "");
  }
}

TEST_CASE("Of a memo that is read on demand only the first line is indented, from the edge") {
  PageFonts fonts;
  fonts.Add({.face = "Courier New", .size = 200});  // 120 twips a letter
  const ValueOnPage memo{.alignment = vrJustified,
                         .lines = {"aa bb", "cc", "dd"},
                         .isText = true,
                         .firstLineIndent = 200,
                         .leftIndent = 60,
                         .isTransientMemo = true};
  // The first line starts at 200. Its five letters end at 800, and a blank with "cc" would need
  // 360 more, past the edge at 1000, so the line was wrapped for want of room. Justified, "bb"
  // moves from 560 to 1000 - 240 = 760.
  const std::vector<PageLine> lines = placeValue(memo, {0, 0, 1000, 3000}, fonts);
  REQUIRE(lines.size() == 3);
  CHECK(lines[0].texts.front().x == 200);
  CHECK(lines[0].texts.back().x == 760);  // "cc" had no room, so this line is justified.
  CHECK(lines[1].texts.front().x == 60);
  // Behind "cc" at 60 there was room for a blank and "dd", which would end at 660, so the break is
  // one of the text itself. The indent of 200 still does not come back for the line behind it.
  CHECK(lines[2].texts.front().x == 60);  // behind a line break
}

TEST_CASE("So has each page of the orders report") {
  const TestFolder folder;
  OpenReport report = ordersReport(folder / "orders", 300);
  int pages = 0;
  forEachPage(report, [&](PFFormattedPage& page) {
    ++pages;
    CAPTURE(pages);
    CHECK(differenceOfStream(page) == "");
  });
  // Guards the loop above, which would pass without a single check if the report gave no pages.
  CHECK(pages > 5);
}

TEST_CASE("So has each page with subreports") {
  const struct {
    const char* what;
    std::function<void(Customers&)> design;
  } cases[] = {
      {"over three pages",
       [](Customers&) {
       }},
      {"two side by side",
       [](Customers& b) {
         b.addSubreport();
       }},
      {"with margins and a double border",
       [](Customers& b) {
         b.subreport->contentInsets = {60, 100, 60, 100};
         Sheet::editBorder(*b.subreport, [](auto& border) {
           border.SetLineStyles(vrLSDoubleLine);
           border.backColour = rgb(200, 255, 255);
         });
       }},
      {"too narrow for its own objects",
       [](Customers& b) {
         b.subreport->SetSize({400, Customers::kLine});
       }},
      {"with lines and boxes of its own",
       [](Customers& b) {
         RDSection& lines = *b.subreport->GetSubreportDefinition()->GetSection(AreaKind::Detail);
         lines.AddObject(std::make_unique<RDBoxObject>(DrawingSpan{&lines, {20, 20}, &lines, {900, 200}},
                                                       DrawingPen{}, rgb(255, 255, 200), false));
         lines.AddObject(std::make_unique<RDLineObject>(DrawingSpan{&lines, {0, 220}, &lines, {1200, 220}},
                                                        DrawingPen{.thickness = 20}));
       }},
      {"on demand",
       [](Customers& b) {
         b.subreport->SetOnDemand(true);
         b.subreport->SetSize({1400, 3 * Customers::kLine});
         Sheet::editBorder(*b.subreport, [](auto& border) { border.SetLineStyles(vrLSSingleLine); });
       }},
      {"on demand, with a long caption in the middle",
       [](Customers& b) {
         b.subreport->SetOnDemand(true);
         b.subreport->GetSubreportDocument()->SetReportName("Orders of this customer");
         Sheet::editFormat(*b.subreport, [](auto& format) { format.horAlignment = vrDefaultAlign; });
       }},
      {"on demand, with captions of several lines that go on at the next page", linesOnDemand},
      {"on demand, with captions that lose their end",
       [](Customers& b) {
         linesOnDemand(b);
         Sheet::editFormat(*b.subreport, [](auto& format) { format.canGrow = false; });
       }},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    Customers book({{"Ana", 12}, {"Bo", 0}, {"Cy", 2}});
    c.design(book);
    CHECK(differenceOfStreams(book) == "");
  }
}

TEST_CASE("The pages of subreports and the pictures of each report find their places") {
  DesignedBook inner({"x1"}), other({"y1"}), outer({"a1"});
  const auto sectionOf = [](PFFormattedPage& page, const RDSection& section) -> PFFormattedSection& {
    return **std::ranges::find_if(
        page.GetSections(), [&](auto& one) { return &one->GetSection() == &section && !one->IsTransient(); });
  };
  const auto paint = [](DesignedBook& book, PFFormattedSection& in) {
    // The design object is the first one of the header, and the painted one is added behind what
    // the section already has, which is why the pictures are looked for at objects[1].
    in.AddObject(std::make_unique<Painted>(*book.header().GetObjects()[0]));
  };
  const Ref<PFFormattedPage> page = outer.page(1), shown = inner.page(1), beside = other.page(1);
  PFFormattedSection& details = sectionOf(*page, outer.details());
  paint(other, sectionOf(*beside, other.header()));
  paint(inner, sectionOf(*shown, inner.header()));
  paint(outer, sectionOf(*page, outer.header()));
  // Added after page 1 was made, so it does not appear there itself and only lends the holders its
  // design.
  RDReportObject& place = outer.show(outer.details(), "'.'");
  for (const Ref<PFFormattedPage>& one : {shown, beside, shown}) {
    details.AddObject(std::make_unique<Holder>(place, one));
    // The count already includes the new holder. With the item at index 0 the holders stand at
    // 3000, 4500 and 6000.
    details.GetObjects().back()->SetPosition({int32_t(details.GetObjects().size()) * 1500, 0});
    details.GetObjects().back()->UpdateBounds();
  }
  details.size = {12000, 2000};

  PageContent content;
  must(readPage(streamOf(*page), content));
  // One picture for each of the three reports, numbered as they are met: outer 0, inner 1, other
  // 2. The second showing of the inner page adds none.
  CHECK(content.pictures.size() == 3);
  CHECK(content.sections[0].objects[1].picture == 0);
  const auto& holders = content.sections[1].objects;
  REQUIRE(holders.size() == 4);
  const struct {
    size_t holder;
    const char* item;
    int32_t picture;
  } cases[] = {{1, "x1", 1}, {2, "y1", 2}, {3, "x1", 1}};
  for (auto& c : cases) {
    REQUIRE(holders[c.holder].subreport.size() == 1);
    const PageSheet& sheet = holders[c.holder].subreport[0];
    // The sheet is already placed on the outer page: its sections count from the edge of that page
    // and not from the holder.
    CHECK(sheet.sections[0].rect.left == holders[c.holder].rect.left);
    CHECK(sheet.sections[0].objects[1].picture == c.picture);
    CHECK(sheet.sections[1].objects[0].lines[0].texts[0].text == c.item);
  }

  auto picture = std::make_shared<Bitmap>(900, 200);  // 96 dots an inch
  CDC dc = CDC::onBitmap(picture);
  drawPage(content, dc);
  // Takes twips, 15 of them to a pixel, so 3100, 270 is the pixel 206, 18. That point lies in the
  // first holder, which starts at 3000, and shows the green of the picture in the inner header.
  const auto pixelAt = [&](int32_t x, int32_t y) {
    return picture->row(y / 15)[x / 15];
  };
  CHECK(pixelAt(100, 30) == 0xFF00FF00);
  CHECK(pixelAt(1300, 200) == 0xFFFF0000);
  CHECK(pixelAt(3100, 270) == 0xFF00FF00);
}

TEST_CASE("The line below spaced letters has no gaps in viewers either") {
  DesignedBook book({"a1"});
  RDFieldObject& field = book.show(book.details(), "'cells'");
  Sheet::editFieldFormat(field, [](RDFieldFormat& format) { format.string.edit().characterSpacing = 240; });
  const FontKey font{.face = "Courier New", .size = 200, .underline = true};
  must(field.SetFontColour(RDFontColour(book.report.definition().GetFontManager()->GetFont(font), {})));
  PageContent content;
  must(readPage(streamOf(*book.page(1), vrAllowComplexFieldFormatting), content));

  // Gives the longest run of pixels that are not white within one row. The bitmap is painted white
  // first, and run starts again at 0 in each row, so pieces on two rows never count as one.
  const auto longestLine = [&] {
    const auto picture = std::make_shared<Bitmap>(400, 100);  // 96 dots an inch
    CDC dc = CDC::onBitmap(picture);
    dc.FillSolidRect({0, 0, 400, 100}, rgb(255, 255, 255));
    drawPage(content, dc);
    int longest = 0;
    for (int y = 0; y < picture->height(); ++y)
      for (int x = 0, run = 0; x < picture->width(); ++x) {
        run = picture->row(y)[x] == 0xFFFFFFFF ? 0 : run + 1;
        longest = std::max(longest, run);
      }
    return longest;
  };
  // Five letters with 240 twips from each to the next make four steps of 16 pixels, so an unbroken
  // line has at least 64.
  CHECK(longestLine() >= 4 * 240 / 15);  // from the first letter to the last
  // Setting a tab on the last letter must shorten the run. This shows that the measure does notice
  // a gap and that the first check was not met by something else on the page.
  for (PageSection& section : content.sections)
    for (PageObject& object : section.objects)
      if (!object.lines.empty()) object.lines[0].texts.back().tabs = 1;
  CHECK(longestLine() < 4 * 240 / 15);
}

TEST_CASE("A page carries those pixels of a scanned picture that it shows") {
  Bitmap scan(200, 400);
  scan.indexed = true;
  // Squares of 40 pixels, five across and ten down, get the numbers 0 to 49 as colours. The
  // largest gives 147, 98 and 49 for the three channels, so none runs into the next and each
  // square can be told from the others.
  for (int y = 0; y < scan.height(); ++y)
    for (int x = 0; x < scan.width(); ++x)
      scan.row(y)[x] = 0xFF000000 | uint32_t(x / 40 + y / 40 * 5) * 0x030201;
  const struct {
    const char* what;
    // place is where the whole scan lies relative to the inch of the object, and shown is the part
    // left inside it, in pixels. In the last case 720 of 2880 twips are cut off on each side,
    // which is a quarter: 50 of 200 columns and 100 of 400 rows.
    Rect place, shown;
  } cases[] = {
      {"all of it", {0, 0, 1440, 1440}, {0, 0, 200, 400}},
      {"its first page", {0, 0, 1440, 2880}, {0, 0, 200, 200}},
      {"its second page", {0, -1440, 1440, 1440}, {0, 200, 200, 400}},
      {"the middle", {-720, -720, 2160, 2160}, {50, 100, 150, 300}},
  };
  DesignedBook book({"a1"});
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    Framed object(*book.header().GetObjects()[0], scan, c.place);
    Block picture;
    must(copyPictureOfPage(object, false, nullptr, picture));
    const auto copied = readDib(bytesOf(picture));
    REQUIRE(copied);
    // A copy in full colours, at three or four bytes a pixel, would be too large, so the scan has
    // to stay indexed. The middle, 100 by 200 pixels, must take less than 40000 bytes.
    CHECK(bytesOf(picture).size() < size_t(c.shown.width()) * size_t(c.shown.height()) * 2);
    CHECK((writeDib(*copied) == writeDib(partOf(scan, c.shown))));
  }
}

TEST_CASE("Damaged pages answer an error or are drawn, and do no harm") {
  DesignedBook book({"a1", "b1"}, kWords);
  book.write(book.details(), "a text\twith a tab", {2000, 300}, vrJustified);
  book.showNotes(book.details(), false);
  const std::string whole = streamOf(*book.page(1), vrAllowComplexFieldFormatting);
  PageContent content;
  // Each piece stops short of the end and must be refused. The same content is read into again and
  // again, so leftovers of an earlier try must not matter.
  for (size_t length = 0; length < whole.size(); length += 7)
    CHECK(readPage(std::string_view(whole).substr(0, length), content) != 0);

  CDC dc = CDC::onBitmap(std::make_shared<Bitmap>(64, 64));
  // One byte at a time has its lowest bit, its highest bit or all its bits flipped.
  for (size_t at = 0; at < whole.size(); ++at)
    for (const char damage : {'\x01', '\x80', '\xFF'}) {
      std::string bytes = whole;
      bytes[at] = char(bytes[at] ^ damage);
      // The answer is left open, since a changed byte may still make a readable page. Drawing
      // follows even after an error, so what a failed read leaves behind must be fit to draw.
      static_cast<void>(readPage(bytes, content));
      drawPage(content, dc);
    }
}

TEST_CASE("A line that fits its field shows its lowest letters wherever it stands") {
  std::set<int64_t> inked;
  // Fifteen starts, a twip apart, cover the ways in which a line can stand against the pixels. The
  // box leaves 222 - 178 = 44 twips below the baseline for the tail of the g. If rounding cut it
  // at one start, that sum of ink would be smaller and the set would hold a second value.
  for (int32_t top = 0; top < 15; ++top) {  // a pixel of the screen
    PageObject field;
    field.rect = field.textBox = {0, top, 1440, top + 222};
    field.lines = {{.baseline = top + 178, .texts = {{.x = 0, .width = 100, .font = 0, .text = "g"}}}};
    PageContent page;
    page.fonts = {{.face = "Times New Roman", .size = 200}};
    page.sections = {{.rect = {0, 0, 1440, 720}, .objects = {field}}};
    const auto picture = std::make_shared<Bitmap>(96, 48);
    CDC dc = CDC::onBitmap(picture);
    drawPage(page, dc);
    int64_t sum = 0;
    for (int y = 0; y < picture->height(); ++y)
      for (int x = 0; x < picture->width(); ++x) sum += 0xFF - (picture->row(y)[x] & 0xFF);
    inked.insert(sum);
  }
  CHECK(inked.size() == 1);
}

TEST_CASE("A page shows pictures of every form that it may carry") {
  Bitmap green(8, 4);
  std::fill_n(green.row(0), 8 * 4, 0xFF00FF00);
  // An inch by half an inch in hundredths of a millimetre, the same size as the 1440 by 720 twips
  // of the object and the 96 by 48 pixels of the bitmap.
  MetafileRecorder recorder({2540, 1270});
  recorder.dc().FillSolidRect({0, 0, 96, 48}, rgb(0, 255, 0));
  const std::pair<const char*, std::string> cases[] = {
      {"pixels", writeDib(green)}, {"a file", writePng(green)}, {"a drawing", recorder.finish().bytes()}};
  for (const auto& [form, bytes] : cases) {
    CAPTURE(form);
    PageObject object;
    object.rect = {0, 0, 1440, 720};
    object.picture = 0;
    PageContent page;
    page.pictures = {makeBlock(bytes)};
    page.sections = {{.rect = object.rect, .objects = {object}}};
    const auto picture = std::make_shared<Bitmap>(96, 48);
    CDC dc = CDC::onBitmap(picture);
    drawPage(page, dc);
    // Two nearly opposite corners: the green bitmap has only 8 by 4 pixels, so the second point is
    // green only if the picture is stretched over the whole object.
    for (const Point p : {Point{2, 2}, Point{90, 45}}) CHECK(picture->row(p.y)[p.x] == 0xFF00FF00);
  }
}

TEST_CASE("The lines of a grid lie over the colours of its cells, as on paper") {
  for (const int32_t width : {0, 10}) {  // less than a pixel of the screen
    CAPTURE(width);
    DesignedBook book({"a1", "a2", "b1"});
    RDCrossTabObject& grid = addGrid(book, width);
    const RDCrossTabDefinition& cells = grid.GetDefinition();
    // With white cells here and the margins off below, white areas touch the lines. Drawn after
    // the lines, they would cover ones as thin as these.
    for (size_t i = 0; i < cells.GetCellCount(); ++i)
      Sheet::editBorder(*cells.GetCellAt(i)->GetObjectAt(0),
                        [](auto& border) { border.backColour = rgb(255, 255, 255); });
    grid.SetCellMargins(false);
    grid.Layout();
    const Ref<PFFormattedPage> page = book.page(2);
    PageContent content;
    must(readPage(streamOf(*page), content));
    // Counts pixels with red 0 and blue 200, whatever their green, which are the colours that
    // addGrid gives to lines. The mask drops the alpha byte.
    const auto countLinePixels = [](const std::function<void(CDC&)>& draw) {
      const auto picture = std::make_shared<Bitmap>(600, 300);
      CDC dc = CDC::onBitmap(picture);
      draw(dc);
      int count = 0;
      for (int y = 0; y < picture->height(); ++y)
        for (int x = 0; x < picture->width(); ++x) {
          const uint32_t colour = picture->row(y)[x] & 0xFFFFFF;
          count += colour < 0x10000 && (colour & 0xFF) == 200;
        }
      return count;
    };
    const int onPaper = countLinePixels([&](CDC& dc) {
      QMDrawContext context(dc);
      page->Draw(context);
    });
    // Without this lower limit a page that draws no lines at all could pass the comparison below,
    // which lets the viewer lose up to a tenth of them.
    CHECK(onPaper > 500);
    CHECK(countLinePixels([&](CDC& dc) { drawPage(content, dc); }) > onPaper * 9 / 10);
  }
}

TEST_CASE("A grid in the corner of a page, or of a subreport, has its outer lines in viewers, too") {
  DesignedBook book({"a1", "a2", "b1"});
  // addGrid places it 100 to the right. At 0, 0 the outer lines lie on the edge of the page, where
  // a line placed one pixel further out is lost.
  addGrid(book, 0).SetPosition({0, 0});
  PageContent content;
  must(readPage(streamOf(*book.page(2)), content));
  const auto picture = std::make_shared<Bitmap>(600, 300);
  CDC dc = CDC::onBitmap(picture);
  drawPage(content, dc);
  for (const GridLineKind kind : {GridLineKind::ColumnLabelsTop, GridLineKind::RowLabelsLeft}) {
    // Green is 10 times the number of the kind and moves into the second byte, blue is 200 and red
    // stays 0. Each kind is looked for by itself, so one line cannot make up for the other.
    const uint32_t colour = uint32_t(10 * int(kind)) << 8 | 200;  // see addGrid
    int pixels = 0;
    for (int y = 0; y < picture->height(); ++y)
      pixels += int(std::count_if(picture->row(y), picture->row(y) + picture->width(),
                                  [&](uint32_t pixel) { return (pixel & 0xFFFFFF) == colour; }));
    CHECK(pixels > 100);
  }
}
