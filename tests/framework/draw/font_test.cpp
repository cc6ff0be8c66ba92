/*
 * Checks how fonts are shared, realised on a printer, converted and stored. A manager turns each
 * request into one shared object under a typeface and asks its printer for the metrics, so the
 * cases look both at the identity of the returned pointers and at the measured numbers. Further
 * cases convert to and from character formats, OLE fonts and the options, and the last ones
 * compare records and archives byte for byte. Sizes are in twips, 20 to a point, but some of these
 * forms hold only whole points.
 */
#include "platform/com/font.h"

#include "framework/draw/font_manager.h"
#include "framework/options/options_store.h"
#include "framework/print/printer.h"
#include "platform/base/text.h"
#include "platform/window/script.h"
#include "support/stored.h"
#include "support/test_pch.h"

using namespace vr;
using namespace stored;

namespace {

// The printer comes first because the manager is built with it and has to be destroyed before it.
struct ReportFonts {
  std::unique_ptr<Printer> printer = CreateDefaultPrinter();
  FontManager fonts{printer.get()};
};

const FontKey kArial{.face = "Arial", .family = 0x20, .pitch = 2, .size = 200};

template <class Change>
FontKey arial(Change change) {
  FontKey key = kArial;
  change(key);
  return key;
}

}  // namespace

TEST_CASE_FIXTURE(ReportFonts, "the same font is one object") {
  const struct {
    const char* what;
    FontKey key;
    // Whether the request gives the object of kArial, and whether it leaves the number of
    // typefaces as it was.
    bool sameFont, sameFace;
  } cases[] = {
      {"the same", kArial, true, true},
      {"family and pitch", arial([](auto& k) { k.setPitchAndFamily(0x31); }), true, true},
      {"weight", arial([](auto& k) { k.weight = 700; }), false, true},
      {"size", arial([](auto& k) { k.size = 201; }), false, true},
      {"italic", arial([](auto& k) { k.italic = true; }), false, true},
      {"underline", arial([](auto& k) { k.underline = true; }), false, true},
      {"strikeout", arial([](auto& k) { k.strikeout = true; }), false, true},
      {"character set", arial([](auto& k) { k.charSet = 161; }), false, false},
      {"letter case", arial([](auto& k) { k.face = "ARIAL"; }), false, false},
  };
  LogicalFont* first = fonts.GetFont(kArial);
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    // Counted before the request, which may add a face. Name and character set make a face, and
    // the name is compared with its letter case.
    const int32_t faces = fonts.GetFaces().GetSize();
    LogicalFont* font = fonts.GetFont(c.key);
    CHECK((font == first) == c.sameFont);
    CHECK((fonts.GetFaces().GetSize() == faces) == c.sameFace);
    // A shared font keeps the key of the first request, so a different family or pitch asked for
    // later is not visible in it.
    CHECK(font->GetKey() == (c.sameFont ? kArial : c.key));
  }
}

TEST_CASE_FIXTURE(ReportFonts, "a font knows what the printer chose") {
  // The face does not exist, so the family 0x10 leads the printer to its replacement, Times New
  // Roman.
  LogicalFont* font = fonts.GetFont({.face = "Gone Missing", .family = 0x10, .size = 240, .weight = 600});
  CHECK(font->GetLogFont(false).faceName == "Gone Missing");
  CHECK(font->GetLogFont(true).faceName == "Times New Roman");
  // The sum of ascent and descent, 214 + 52.
  CHECK(font->GetLogFont().height == 266);  // the cell, not the size
  CHECK(font->GetMetrics().ascent == 214);
  CHECK(font->GetMetrics().descent == 52);
  CHECK(font->GetPrinterFont()->height == -240);
  const FontCharFormat chosen = font->GetRealisedCharFormat().value();
  CHECK((chosen.faceName == "Times New Roman" && chosen.size == 240 && chosen.weight == 700));
  // The format keeps the weight that was asked for, although the printer realised 700.
  CHECK(font->GetCharFormat().weight == 600);
  CHECK(printer->GetDrawContext().GetDC()->GetFont() == LOGFONT{});  // as it was before
}

TEST_CASE("fonts wait for a printer that can realise them") {
  SpecificPrinter foreign("winspool", "Laser 4", "LPT1:", nullptr);
  UnPrinter none;
  FontManager fonts(&foreign);
  LogicalFont* font = fonts.GetFont(kArial);
  // A font is handed out even when the printer cannot realise it; its metrics and widths are 0
  // until then.
  REQUIRE(font);
  CHECK(font->GetMetrics().height == 0);
  CHECK(font->GetAdvances().width("Total") == 0);
  CHECK_FALSE(font->GetRealisedCharFormat());
  CHECK_FALSE(fonts.SetPrinter(&foreign));
  CHECK(fonts.SetPrinter(&none));
  // The existing object was filled in by the change of printer, so pointers handed out earlier
  // stay good.
  CHECK(font->GetMetrics().height == 223);
  // Asked twice, since a refused font must not stay behind and be found the second time.
  for (int attempt = 0; attempt < 2; ++attempt)
    CHECK_FALSE(fonts.GetFont({.face = "Arial", .size = INT32_MAX}));
}

TEST_CASE_FIXTURE(ReportFonts, "the advances of a font add up to what the printer, or no printer, measures") {
  UnPrinter none;
  for (Printer* device : {printer.get(), static_cast<Printer*>(&none)}) {
    fonts.SetPrinter(device);
    for (const char* face : {"Arial", "Courier New", "Calibri"})
      for (int32_t size : {20, 170, 205, 1444})
        for (std::string_view text :
             {"", "i", "Größe € 1,234.50", "Ωμέγα\tЖук ≤ \u200B☃ 日本", "cut \xE2\x82"}) {
          CAPTURE(text);
          // Italic from 205 twips on, so slanted faces are covered too.
          LogicalFont* font = fonts.GetFont({.face = face, .size = size, .italic = size > 200});
          device->GetDrawContext().SelectFont(font);
          std::vector<int32_t> positions;
          device->GetDrawContext().GetTextExtentEx(text, positions);
          const Advances& advances = font->GetAdvances();
          Advances::Sum sum;
          // nextCharacter moves at forward itself, also over the sequence cut short in the last
          // text; otherwise the loop would not end.
          for (size_t at = 0; at < text.size();) {
            advances.add(sum, nextCharacter(text, at));
            // at is now behind the character, where the next one begins or the text ends, so
            // positions has one entry more than the text has bytes.
            CHECK(advances.width(sum) == positions[at]);
          }
          CHECK(advances.width(text) == device->GetDrawContext().GetTextExtent(text).cx);
        }
  }
}

TEST_CASE_FIXTURE(ReportFonts, "a character format changes what its mask names") {
  // Underlined, so that each case shows whether the underline was kept or changed by the mask.
  const FontKey before{.face = "Arial", .size = 200, .underline = true};
  LogicalFont* base = fonts.GetFont(before);
  FontCharFormat format{.faceName = "Courier",
                        .charSet = 204,
                        .pitchAndFamily = 0x31,
                        .size = 300,
                        .effects = CFE_ITALIC | CFE_STRIKEOUT,
                        .weight = 700};
  const struct {
    // An effect named here but not set in the format is switched off: CFM_UNDERLINE removes the
    // underline. 0xA8000003 leaves out underline and strikeout, which stay as in the base font.
    uint32_t mask;
    FontKey result;
  } cases[] = {
      {0, before},
      {CFM_SIZE | CFM_UNDERLINE, {"Arial", 0, 0, 0, 300, false, false, false, 400}},
      {CFM_CHARSET, {"Courier", 0x30, 1, 204, 200, false, true, false, 400}},  // brings the face along
      {0xA8000003, {"Courier", 0x30, 1, 204, 300, true, true, false, 700}},
      {0xA800000F, {"Courier", 0x30, 1, 204, 300, true, false, true, 700}},
  };
  for (auto& c : cases) {
    CAPTURE(c.mask);
    format.mask = c.mask;
    LogicalFont* font = fonts.GetFontForCharFormat(format, *base);
    CHECK(font->GetKey() == c.result);
    const bool whole = c.mask == 0xA800000F;
    // Without a base font nothing can fill gaps, so only a mask that names everything gives a
    // font, and then the same object.
    CHECK(fonts.GetFontFromCharFormat(format) == (whole ? font : nullptr));
    CHECK(font->GetCharFormat().IsEqual(format) == whole);
  }
}

TEST_CASE_FIXTURE(ReportFonts, "clients get the exact size, and give whole points") {
  LogicalFont* font = fonts.GetFont({"Arial", 0, 0, 161, 210, true, false, true, 700});
  // 210 twips are 10.5 points, which is 105000 in ten-thousandths and loses nothing.
  CHECK(describe(*font->CreateOleFont()) == FONTDESC{"Arial", {105000}, 700, 161, true, false, true});
  const struct {
    int64_t size;   // ten-thousandths of a point
    // Halves go to the even point: 10.5 becomes 10, or 200 twips, and 11.5 becomes 12, or 240.
    // Negative sizes and ones far too large give no font.
    int32_t twips;  // 0: no font
  } cases[] = {{82500, 160}, {105000, 200}, {115000, 240}, {-20000, 0}, {700000000, 0}};
  for (auto& c : cases) {
    LogicalFont* given =
        fonts.GetFontFromOleFont(*OleCreateFontIndirect({"Arial", {c.size}, 700, 161, true}));
    CHECK((given ? given->GetSize() : 0) == c.twips);
    if (given) CHECK(given->GetKey() == FontKey{"Arial", 0, 0, 161, c.twips, true, false, false, 700});
  }
}

TEST_CASE_FIXTURE(ReportFonts, "new objects get the font of the options") {
  *GetNewObjectOptions().GetFontSlot(int(NewObjectFontSlot::Text)) = {"Tahoma", 180,   700,  true,
                                                                      false,    false, 0x22, 238};
  LogicalFont* font = GetNewObjectFont(fonts, NewObjectFontSlot::Text);
  // The byte 0x22 is split into family 0x20 and pitch 2.
  CHECK(font->GetKey() == FontKey{"Tahoma", 0x20, 2, 238, 180, true, false, false, 700});
  CHECK(fonts.GetFontForLogFont(font->GetKey().toLogFont(180)) == font);
  CHECK_FALSE(GetNewObjectFont(fonts, NewObjectFontSlot(5)));
  // The store is shared by the whole process, so later tests would otherwise see Tahoma.
  OptionsStore::GetInstance().Clear();
}

TEST_CASE("fonts that are held outlive their manager, which says so") {
  std::vector<FontRef> holders;
  FontRef bold;
  {
    ReportFonts report;
    // One holder more than a 16-bit count can express.
    holders.assign(0x10000, report.fonts.GetFont(kArial));
    bold = report.fonts.GetFont(arial([](auto& k) { k.weight = 700; }));
    // Declared after the report and therefore released before the manager ends, so it causes no
    // message.
    FontRef gone = report.fonts.GetFont(arial([](auto& k) { k.italic = true; }));
    // One answer for each font still held, the plain and the bold one.
    for (int held = 0; held < 2; ++held) DialogScript::answer("Font still in use.", IDOK);
  }
  CHECK(DialogScript::failures() == "");
  holders.clear();
  // The bold font is still held and has to work without its manager and printer.
  CHECK(bold->GetFaceName() == "Arial");
}

// ---- Stored

TEST_CASE_FIXTURE(ReportFonts, "a font as a record") {
  // Numbers have their high byte first: 000A is the size in points, cut from 10.5, and 02BC the
  // weight 700. The exact size, 000000D2 or 210 twips, follows as a field of its own.
  const std::string fields = "Arial" + hex("00  20 02 80A1  000A  0001 0000 0001  02BC");
  LogicalFont* font = fonts.GetFont({"Arial", 0x20, 2, 161, 210, true, false, true, 700});
  // The length 18 is hexadecimal: 20 bytes of fields and 4 of twips.
  CHECK(asRecords([&](auto& s) { return SaveLogicalFont(s, *font); }) ==
        hex("4008 18") + fields + hex("000000D2"));

  const struct {
    const char* what;
    std::string bytes;
    uint32_t error;
    // Records that end before the twips, or within them, fall back on the points: 10 points are
    // 200 twips.
    int32_t size;
  } cases[] = {
      {"as it was written", hex("4008 18") + fields + hex("000000D2"), 0, 210},
      {"without twips", hex("4008 14") + fields, 0, 200},
      {"with too few bytes for them", hex("4008 16") + fields + hex("0000"), 0, 200},
      {"behind another record", hex("4009 01 FF  4008 14") + fields, 0, 200},
      {"missing", hex("0065"), 14565},
      {"newer", hex("6008 0701 14") + fields, 14598},
      {"cut", hex("C008 00000012") + fields, 14566},
      {"larger than any page", hex("4008 18") + fields + hex("7FFFFFFF"), 14410},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    // Starts with a valid font, so that a failed loading is seen to set it to null.
    LogicalFont* loaded = font;
    CHECK(fromRecords(c.bytes, [&](auto& s) { return LoadLogicalFont(s, fonts, loaded); }) == c.error);
    CHECK(loaded ==
          (c.error ? nullptr : fonts.GetFont({"Arial", 0, 0, 161, c.size, true, false, true, 700})));
  }
}

TEST_CASE("fonts in an archive") {
  // Reading creates objects from the class names in the archive, so the classes have to be known
  // first.
  registerPrinterClasses();
  registerFontClasses();
  // The printer is object 2, the face object 6.
  auto archive = [](const char* managerVersion, const char* faceOfFont) {
    // Here numbers have their low byte first, so A100 is character set 161 and 0600 refers to
    // object 6.
    return newClass("UnPrinter") + hex("0005 0000") + newClass("FontManager") + hex(managerVersion) +
           hex("0200 01000000") + newClass("TypeFace") + hex("0005 05") + "Arial" +
           hex("2000 0200 A100 0000  01000000") + newClass("LogicalFont") + hex("0005") + hex(faceOfFont) +
           hex("0100 0000 0100 BC02 0A00");
  };
  FontKey key{"Arial", 0x20, 2, 161, 210, true, false, true, 700};
  {
    UnPrinter printer;
    FontManager fonts(&printer);
    fonts.GetFont(key);
    CHECK(asArchive([&](QMArchive& a) {
            // The printer goes first because the manager only refers to it, by the number 0200.
            if (auto e = a.WriteObject(&printer)) return e;
            return a.WriteObject(&fonts);
          }) == archive("0005", "0600"));
  }

  // Declared before the manager, so that it is destroyed after it.
  std::unique_ptr<Printer> printer;
  std::unique_ptr<FontManager> fonts;
  auto load = [&](QMArchive& a) {
    if (auto e = ReadPrinterObject(a, printer)) return e;
    return a.ReadObject(fonts);
  };
  REQUIRE(fromArchive(archive("0005", "0600"), load) == 0);
  const LogicalFont* loaded = fonts->GetFaces()[0]->GetFonts()[0];
  // The archive has only 0A00, 10 points, so the half point of 210 twips is lost.
  key.size = 200;  // whole points
  CHECK(loaded->GetKey() == key);
  CHECK(loaded->GetMetrics().height == 223);
  // The loaded font is the one found for its key, so no second object arises.
  CHECK(fonts->GetFont(key) == loaded);

  CHECK(fromArchive(archive("0105", "0600"), load) == 14598);
  // No object, the printer, and a number beyond the objects read so far: none of them is a
  // typeface.
  for (const char* noFace : {"0000", "0200", "0900"}) CHECK(fromArchive(archive("0005", noFace), load) != 0);
}
