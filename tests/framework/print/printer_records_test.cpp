/*
 * Checks how printers, their settings and page margins are stored and read back in two forms:
 * tagged records with high bytes first, and archives with low bytes first. The pairs recordsOf
 * with loadRecords and archiveOf with loadArchive make round trips, while byte strings written out
 * by hand pin down the layout. Reading may change what was stored, since names and ports are taken
 * from the printers installed here. A failed load has to give an error and no printer.
 */
#include "framework/print/printer.h"
#include "support/folder.h"
#include "support/stored.h"
#include "support/test_pch.h"

using namespace vr;
using namespace stored;

namespace {

const DEVMODE kAcrossToStore{
    .fields = DM_ORIENTATION | DM_PAPERSIZE | DM_ICMMETHOD,  // the last is never stored
    .orientation = DMORIENT_LANDSCAPE,
    .paperSize = DMPAPER_A4};
// The mask 3 is orientation and paper size, without the third bit. In a head, 40 announces a
// length of one byte and 80 one of two; 20 added to either puts a version before the length. So
// 8007 0008 is tag 7 with 4 + 2 + 2 bytes.
const std::string kAcrossRecord = hex("8007 0008  00000003 0002 0009"),
                  kAcrossInArchive = hex("03000000 0200 0900");

// Records end a string with a zero byte.
std::string text(std::string_view t) {
  return std::string(t) + '\0';
}
// Archives put the length in front. It is one byte here, so this suits short strings only.
std::string counted(std::string_view t) {
  return char(t.size()) + std::string(t);
}

struct Loaded {
  // Starts with a printer in place, so that a failed load is seen to clear it and not merely to
  // leave it null.
  std::unique_ptr<Printer> printer = std::make_unique<UnPrinter>();
  uint32_t error;
};
Loaded loadRecords(std::string bytes) {
  Loaded loaded;
  loaded.error =
      fromRecords(std::move(bytes), [&](auto& s) { return LoadPrinterFromStream(s, loaded.printer); });
  return loaded;
}
Loaded loadArchive(std::string bytes) {
  // The classes are registered before an archive is read or written, because objects in it are
  // found by class name.
  registerPrinterClasses();
  Loaded loaded;
  loaded.error = fromArchive(std::move(bytes), [&](auto& a) { return ReadPrinterObject(a, loaded.printer); });
  return loaded;
}
std::string recordsOf(Printer& printer) {
  return asRecords([&](auto& s) { return printer.SaveTSLV(s); });
}
std::string archiveOf(Printer& printer) {
  registerPrinterClasses();
  return asArchive([&](auto& a) { return a.WriteObject(&printer); });
}

}  // namespace

TEST_CASE("each kind of printer in both forms") {
  const DEVNAMES usual{"PDF", "PDF", defaultPrinter()->port, true};
  const struct {
    std::shared_ptr<Printer> printer;
    std::string records, archive;
    // Empty where the printer has no names after reading: a default one without settings, one that
    // is not installed, or none at all. The names a, b and c of a DefaultPrinter are not stored,
    // and the port y gives way to the listed one.
    std::optional<DEVNAMES> namesWhenRead;
  } cases[] = {
      {std::make_shared<DefaultPrinter>(), hex("4001 02 0000  0002"),
       newClass("DefaultPrinter") + hex("0005 0000  0005")},
      {std::make_shared<DefaultPrinter>("a", "b", "c", &kAcrossToStore),
       hex("4001 02 0001") + kAcrossRecord + hex("0002"),
       newClass("DefaultPrinter") + hex("0005 0100") + kAcrossInArchive + hex("0005"), usual},
      {std::make_shared<SpecificPrinter>("spool", "Laser", "LPT1:", &kAcrossToStore),  // not installed here
       hex("8003 0014 0001") + text("spool") + text("Laser") + text("LPT1:") + kAcrossRecord + hex("0004"),
       newClass("SpecificPrinter") + hex("0005 0100") + kAcrossInArchive + hex("0005") + counted("spool") +
           counted("Laser") + counted("LPT1:")},
      {std::make_shared<SpecificPrinter>("x", "PDF", "y", nullptr),
       hex("8003 000A 0000") + text("x") + text("PDF") + text("y") + hex("0004"),
       newClass("SpecificPrinter") + hex("0005 0000  0005") + counted("x") + counted("PDF") + counted("y"),
       DEVNAMES{"PDF", "PDF", usual.port}},
      {std::make_shared<UnPrinter>(), hex("4005 02 0000  0006"), newClass("UnPrinter") + hex("0005 0000")},
      {std::make_shared<UnPrinter>(&kAcrossToStore), hex("4005 02 0001") + kAcrossRecord + hex("0006"),
       newClass("UnPrinter") + hex("0005 0100") + kAcrossInArchive},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    CHECK(recordsOf(*c.printer) == c.records);
    CHECK(archiveOf(*c.printer) == c.archive);
    for (auto& [printer, error] : {loadRecords(c.records), loadArchive(c.archive)}) {
      REQUIRE(error == 0);
      CHECK(printer->IsNamedPrinter() == c.printer->IsNamedPrinter());
      CHECK(printer->IsDefaultPrinter() == c.printer->IsDefaultPrinter());
      CHECK(printer->GetDevNamesHandle() == c.namesWhenRead);
      auto& settings = printer->GetDevModeHandle();
      REQUIRE(settings.has_value() == c.printer->GetDevModeHandle().has_value());
      // Only the paper is compared: the settings cannot be equal as a whole, because the
      // DM_ICMMETHOD bit was not stored.
      if (settings) CHECK(paperTwips(*settings) == paperTwips(kAcrossToStore));
    }
    // Cut off at each possible length, from nothing to one byte short, the bytes must give no
    // printer.
    for (size_t size = 0; size < c.records.size(); ++size)
      CHECK_FALSE(loadRecords(c.records.substr(0, size)).printer);
    for (size_t size = 0; size < c.archive.size(); ++size)
      CHECK_FALSE(loadArchive(c.archive.substr(0, size)).printer);
  }
}

TEST_CASE("a printer that stands in for a missing one leaves the settings for that one") {
  const DEVMODE cases[] = {{.fields = DM_PAPERSIZE, .paperSize = 300},  // a form of that printer's own
                           {.fields = DM_DUPLEX | DM_PRINTQUALITY, .printQuality = 1200, .duplex = 2}};
  for (const DEVMODE& settings : cases) {
    auto standIn = CreatePrinterForReport("spool", "Laser", "LPT1:", &settings, /*strict=*/false);
    REQUIRE(standIn->MakeDC());
    SpecificPrinter missing("spool", "Laser", "", &settings);
    CHECK(recordsOf(*standIn) == recordsOf(missing));
  }
}

TEST_CASE("all settings are stored in their order") {
  // Most numbers equal their position, so two swapped fields would show. The paper code is 256
  // because an ordinary code would make the lengths after it void, and FFFD checks that the print
  // quality is read as signed, -3.
  const std::string numbers = hex("0001 0100 0003 0004 0005 0006 0007 FFFD 0009 000A 000B 000C 000D");
  // The length 0x24 is 4 bytes of mask, 13 numbers of 2 bytes and 6 bytes of "Label" with its
  // zero.
  const std::string bytes = hex("4005 02 0001  8007 0024 0001FF1F") + numbers + text("Label") + hex("0006");
  auto printer = loadRecords(bytes).printer;
  REQUIRE(printer);
  const DEVMODE& m = *printer->GetDevModeHandle();
  CHECK(std::vector<int>{m.orientation, m.paperSize, m.paperLength, m.paperWidth, m.scale, m.copies,
                         m.defaultSource, m.printQuality, m.color, m.duplex, m.yResolution, m.ttOption,
                         m.collate} == std::vector<int>{1, 256, 3, 4, 5, 6, 7, -3, 9, 10, 11, 12, 13});
  CHECK(recordsOf(*printer) == bytes);
  CHECK(loadArchive(archiveOf(*printer)).printer->GetDevModeHandle() == m);
}

TEST_CASE("settings that were written elsewhere") {
  // The lengths 0x0B9A and 0x0834 are 2970 and 2100 tenths of a millimetre, which become the code
  // for A4. The values behind the name belong to higher bits of the mask; they are read past and
  // those bits dropped. The name is cut to 31 characters, as a form name has room for 32 with its
  // zero.
  const std::string longName(40, 'n');
  auto fromRecord =
      loadRecords(hex("4005 02 0001  8007 0035 0081000C 0B9A 0834") + text(longName) + hex("00000001  0006"));
  auto fromOld = loadArchive(newClass("DefaultPrinter") + hex("0005 0100 0C008140 9A0B 3408") +
                             counted(longName) + hex("01000000 02000000  0005"));
  for (const Loaded* loaded : {&fromRecord, &fromOld}) {
    REQUIRE(loaded->error == 0);
    const DEVMODE& settings = *loaded->printer->GetDevModeHandle();
    CHECK(settings.fields == (DM_PAPERSIZE | DM_FORMNAME));
    CHECK(settings.paperSize == DMPAPER_A4);
    CHECK(settings.formName == longName.substr(0, 31));
  }
}

TEST_CASE("what cannot be read gives no printer") {
  // The code 14596 stands for a wrong tag, 14565 for reaching the stop tag 0065 while something is
  // still awaited, and 14598 for a version that is not accepted. In "no end" the tag 0004 closes a
  // SpecificPrinter, while this head wants 0002.
  const struct {
    const char* what;
    Loaded loaded;
    uint32_t error;
  } cases[] = {
      {"another record", loadRecords(hex("4009 02 0000")), 14596},
      {"no settings", loadRecords(hex("4001 02 0001  0002  0065")), 14565},
      {"no end", loadRecords(hex("4001 02 0000  0004  0065")), 14565},
      {"a newer head", loadRecords(hex("6001 0701 02 0000  0002")), 14598},
      {"newer settings", loadRecords(hex("4001 02 0001  A007 0701 0004 00000000  0002")), 14598},
      {"an older printer", loadArchive(newClass("UnPrinter") + hex("FF04 0000")), 14598},
      {"newer names", loadArchive(newClass("SpecificPrinter") + hex("0005 0000 0105 00 00 00")), 14598},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    CHECK(c.loaded.error == c.error);
    CHECK_FALSE(c.loaded.printer);
  }
}

TEST_CASE("a forged port leaves its path untouched") {
  TestFolder home;
  const std::string before = getenv("HOME"), victim = home / "precious.txt";
  // The output folder follows HOME, so it is moved into the test folder and put back at the end.
  setenv("HOME", home.path.c_str(), 1);
  writeFile(victim, "precious");
  SpecificPrinter forged("PDF", "PDF", victim, nullptr);
  // The document's title names the output file in the home folder, whatever port the printer was
  // stored with. The context uses the dc, so it is declared after it and destroyed before it.
  auto print = [&](Printer& printer) {
    auto dc = printer.MakeDC();
    QMDrawContext context(*dc);
    CHECK((context.StartDoc("Forged") && context.StartPage() && context.EndDoc()));
    CHECK(static_cast<PrintJob&>(*dc).path().starts_with(home / "Forged"));
  };
  print(*loadRecords(recordsOf(forged)).printer);
  print(*loadArchive(archiveOf(forged)).printer);
  print(*CreatePrinterForReport("PDF", "PDF", victim, nullptr, true));
  CHECK(readFile(victim) == "precious");
  setenv("HOME", before.c_str(), 1);
}

TEST_CASE("margins") {
  PageMargins margins{720, 720, 720, 720};
  // Sides that are not given count as kNotSet and keep their old value.
  CHECK(margins.Merge({.left = 0x102}) == PageMargins{0x102, 720, 720, 720});

  // 0x102 shows the byte order, and -1 must stay distinct from kNotSet, which is stored as
  // 80000000.
  margins = {0x102, 3, PageMargins::kNotSet, -1};
  const std::string record = hex("4020 10  00000102 00000003 80000000 FFFFFFFF");
  const std::string fields = hex("02010000 03000000 00000080 FFFFFFFF");
  CHECK(asRecords([&](QMTSLVStream& s) {
          // Write puts down only the four numbers, so the caller opens and closes the record;
          // SerializeEx writes its own version.
          if (auto e = s.BeginRecord(0x20, kDefaultVersion, 1)) return e;
          if (auto e = margins.Write(s)) return e;
          return s.EndRecord();
        }) == record);
  CHECK(asArchive([&](auto& a) { return margins.SerializeEx(a); }) == hex("0005") + fields);

  PageMargins read;
  CHECK(fromRecords(record, [&](QMTSLVStream& s) {
          uint16_t tag, version;
          uint32_t length;
          if (auto e = s.ReadRecordHeader(tag, version, length)) return e;
          return read.Read(s);
        }) == 0);
  // Emptied again, so that the archive below cannot pass on values left from the record.
  CHECK(std::exchange(read, {}) == margins);
  auto load = [&](QMArchive& a) {
    return read.SerializeEx(a);
  };
  // These are 0x04FF and 0x0501, one below and one above the accepted 0x0500.
  for (const char* version : {"FF04", "0105"}) CHECK(fromArchive(hex(version) + fields, load) == 14598);
  CHECK(fromArchive(hex("0005") + fields, load) == 0);
  CHECK(read == margins);
}
