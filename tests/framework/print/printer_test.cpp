/*
 * Checks which printer is created for given names, how its settings are completed, and what paper
 * and margins it reports in twips, 1440 to the inch. Most cases rely on the installed printer
 * "PDF", whose port is asked for and not written down. Installed, missing and absent printers are
 * compared through the same calls, and OddPrinter feeds made-up device sizes into the margin
 * arithmetic.
 */
#include "framework/print/printer.h"

#include "platform/draw/target.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// Letter is 8.5 by 11 inches: 8.5 * 1440 = 12240 and 11 * 1440 = 15840. A4 is 210 by 297
// millimetres.
constexpr Size kLetter{12240, 15840}, kA4{11907, 16839}, kA4Across{16839, 11907};
const DEVMODE kAcross{
    .fields = DM_ORIENTATION | DM_PAPERSIZE, .orientation = DMORIENT_LANDSCAPE, .paperSize = DMPAPER_A4};

// A printer whose device claims whatever the test wants.
struct OddPrinter : Printer {
  // To be filled in before the printer is asked for anything, as each new context is built from
  // it.
  DeviceInfo page;
  std::unique_ptr<CDC> CreateDCOrIC(bool) override { return std::make_unique<CDC>(measuringTarget(page)); }
};

}  // namespace

TEST_CASE("a report gets its printer, or the default one with its paper") {
  const std::string listed = defaultPrinter()->port;
  enum Kind { None, Specific, Default };
  // The device name is matched without regard to case, and a differing driver name does not
  // matter. An empty driver leads to the default printer even when strict. A missing device gives
  // null when strict and the default printer otherwise. The caller's path is kept as the port only
  // in the first case, which is not strict; the other printers get the listed port.
  const struct {
    const char *driver, *device, *port;
    bool strict;
    Kind kind;
    std::string portAfterwards;
  } cases[] = {
      {"PDF", "PDF", "/tmp/chosen, by the caller.pdf", false, Specific, "/tmp/chosen, by the caller.pdf"},
      {"any", "pdf", "/etc/passwd", true, Specific, listed},
      {"winspool", "PDF", "", false, Specific, listed},  // one that was missing, and has come back
      {"winspool", "Laser 4", "LPT1:", false, Default, listed},
      {"winspool", "Laser 4", "LPT1:", true, None},
      {"", "PDF", "/etc/passwd", true, Default, listed},
      {"", "", "", false, Default, listed},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.device) + " " + c.port);
    auto printer = CreatePrinterForReport(c.driver, c.device, c.port, &kAcross, c.strict);
    REQUIRE((!printer ? None : printer->IsDefaultPrinter() ? Default : Specific) == c.kind);
    if (!printer) continue;
    CHECK(printer->GetDevNamesHandle() == DEVNAMES{"PDF", "PDF", c.portAfterwards, c.kind == Default});
    // The paper asked for must survive even where the default printer steps in.
    CHECK(printer->GetPaperSize() == kA4Across);
    CHECK_FALSE(printer->IsBlackIceDriver());
  }
}

TEST_CASE("the default printer has no names of its own, but can tell them") {
  auto printer = CreateDefaultPrinter();
  DEVNAMES names;
  std::optional<DEVMODE> own;
  REQUIRE(printer->GetDeviceNames(names, own));
  // GetDeviceNames succeeds with an empty device, while GetDeviceNamesEx below looks up the real
  // names and completes the settings.
  CHECK((names.device.empty() && !own && !printer->GetDevNamesHandle()));
  DEVMODE completed;
  REQUIRE(printer->GetDeviceNamesEx(names, completed));
  CHECK(names == DEVNAMES{"PDF", "PDF", defaultPrinter()->port, true});
  CHECK(paperTwips(completed) == printer->GetPaperSize());
  CHECK(printer->MakePreparedIC()->GetMapMode() == MM_ANISOTROPIC);
}

TEST_CASE("a printer that is not installed has a square inch") {
  SpecificPrinter printer("winspool", "Laser 4", "LPT1:", &kAcross);
  PageMargins margins;
  CHECK_FALSE(printer.HasDC());
  CHECK_FALSE(printer.MakeDC());
  // One inch each way is the fallback when there is no device to measure.
  CHECK(printer.GetPaperSize() == Size{1440, 1440});
  CHECK((printer.GetPrintableMargins(margins) && margins == PageMargins{0, 0, 0, 0}));
  DEVNAMES names;
  DEVMODE settings;
  CHECK_FALSE(printer.GetDeviceNamesEx(names, settings));
}

TEST_CASE("settings are completed, and keep what this printer cannot do") {
  DEVMODE wanted{.fields = DM_COPIES | DM_DUPLEX, .copies = 3, .duplex = DMDUP_VERTICAL};
  wanted.driverExtra = "of another driver";
  auto printer = CreateDefaultPrinterWithDevMode(&wanted);
  REQUIRE(printer->MakeDC());
  const DEVMODE settings = printer->GetDevModeHandle().value();
  // The extra bytes belong to another driver and are dropped, while copies and duplex are kept.
  CHECK((settings.copies == 3 && settings.duplex == DMDUP_VERTICAL && settings.driverExtra.empty()));
  CHECK(paperTwips(settings) == printer->GetPaperSize());

  // Making the context has completed the settings, so changing a value alone is enough for it to
  // take effect.
  DEVMODE changed = settings;  // as clients do it: without touching the bits
  changed.defaultSource = 2;
  changed.paperSize = 8;
  auto next = CreateDefaultPrinterWithDevMode(&changed);
  CHECK(next->GetDevModeHandle()->defaultSource == 2);
  CHECK(next->GetPaperSize() == Size{16839, 23814});
}

TEST_CASE("new settings are made whole, and leave the measuring as it was") {
  auto printer = CreateDefaultPrinterWithDevMode(&kAcross);
  DEVMODE upright = ZeroedDevMode();
  upright.take({.fields = DM_PAPERSIZE | DM_PRINTQUALITY, .paperSize = DMPAPER_LETTER});
  REQUIRE(printer->SetDevModeFromHandle(upright.toBytes()));
  const DEVMODE& now = *printer->GetDevModeHandle();
  // The quality was announced but is zero, so its bit goes and the default -4 is filled in; the
  // scale becomes 100 in the same way, without a bit.
  CHECK((now.fields == DM_PAPERSIZE && now.scale == 100 && now.printQuality == -4));
  // The paper is still that of the settings the printer was created with, not Letter.
  CHECK(printer->GetPaperSize() == kA4Across);
  // Bytes that are too short are refused and also clear the settings, so the reference above must
  // not be used from here on.
  CHECK_FALSE(printer->SetDevModeFromHandle("short"));
  CHECK_FALSE(printer->GetDevModeHandle());
}

TEST_CASE("without a printer the settings tell the paper") {
  auto code = [](int16_t paper) {
    return DEVMODE{.fields = DM_PAPERSIZE, .paperSize = paper};
  };
  // Unknown codes fall back to Letter. A width overrides only that side of the coded paper: 1001
  // tenths of a millimetre are 100.1 / 25.4 * 1440 = 5675 twips, and the height stays that of A4.
  const struct {
    DEVMODE settings;
    Size paper;
  } cases[] = {
      {{}, kLetter},
      {code(9), kA4},
      {kAcross, kA4Across},
      {code(35), {9979, 7087}},
      {code(53), {13348, 18273}},
      {code(68), {18257, 25231}},
      {code(48), kLetter},
      {code(69), kLetter},
      {code(-1), kLetter},
      {{.fields = DM_PAPERSIZE | DM_PAPERWIDTH, .paperSize = 9, .paperWidth = 1001}, {5675, 16839}},
  };
  for (auto& c : cases) {
    CAPTURE(c.settings.paperSize);
    CHECK(UnPrinter(&c.settings).GetPaperSize() == c.paper);
  }

  UnPrinter none;
  DEVNAMES names;
  DEVMODE settings;
  REQUIRE(none.GetDeviceNamesEx(names, settings));
  CHECK(names == DEVNAMES{"DISPLAY"});
  // Fields 3 is orientation and paper size: upright Letter.
  CHECK((settings.fields == 3 && settings.orientation == 1 && settings.paperSize == 1));
  // There is a device to measure with, but none to print on.
  CHECK((none.HasDC() && !none.MakeDC()));
}

TEST_CASE("margins are what the device cannot reach of the paper") {
  // At 720 units an inch a unit is 1440 / 720 = 2 twips. With 900 printable and an offset of 30,
  // 30 * 2 = 60 lie before and (1000 - 900 - 30) * 2 = 140 behind. Negative results become 0, and
  // an offset as large as the paper gives no margins at all.
  const struct {
    int32_t printable, offset;  // of 1000 units, each 2 twips
    int32_t before, behind;
  } cases[] = {
      {900, 30, 60, 140},
      {900, -30, 0, 200},
      {990, 30, 60, 0},
      {900, 1000, 0, 0},
  };
  for (auto& c : cases) {
    CAPTURE(c.offset);
    OddPrinter printer;
    printer.page = {DeviceInfo::Printer,        720,          720,
                    {c.printable, c.printable}, {1000, 1000}, {c.offset, c.offset}};
    PageMargins margins;
    REQUIRE(printer.GetPrintableMargins(margins));
    CHECK(margins == PageMargins{c.before, c.behind, c.before, c.behind});
  }
}

TEST_CASE("paper has either a code or lengths") {
  constexpr uint32_t kLengths = DM_PAPERLENGTH | DM_PAPERWIDTH;
  struct Paper {
    uint32_t fields;
    int16_t code, length, width;
    bool operator==(const Paper&) const = default;
  };
  // Lengths are tenths of a millimetre. Both must lie less than 10 from a known paper to become
  // its code: 2979 by 2091 is 9 off on each side and still A4, code 9. An ordinary code beats the
  // lengths, which are set to 0, whereas 256 keeps them. A single length is left alone.
  const struct {
    Paper read, normal;
  } cases[] = {
      {{kLengths, 0, 2970, 2100}, {DM_PAPERSIZE, 9, 0, 0}},
      {{kLengths, 0, 2979, 2091}, {DM_PAPERSIZE, 9, 0, 0}},
      {{kLengths, 0, 2980, 2100}, {DM_PAPERSIZE | kLengths, 256, 2980, 2100}},  // a whole millimetre more
      {{kLengths, 0, 2000, 1000}, {DM_PAPERSIZE | kLengths, 256, 2000, 1000}},
      {{DM_PAPERSIZE | kLengths, 5, 2970, 2100}, {DM_PAPERSIZE, 5, 0, 0}},
      {{DM_PAPERSIZE | kLengths, 256, 2970, 2100}, {DM_PAPERSIZE | kLengths, 256, 2970, 2100}},
      {{DM_PAPERLENGTH, 0, 2970, 0}, {DM_PAPERLENGTH, 0, 2970, 0}},
  };
  for (auto& [read, normal] : cases) {
    CAPTURE(read.length);
    DEVMODE mode{
        .fields = read.fields, .paperSize = read.code, .paperLength = read.length, .paperWidth = read.width};
    NormalisePaper(mode);
    CHECK(Paper{mode.fields, mode.paperSize, mode.paperLength, mode.paperWidth} == normal);
  }
}
