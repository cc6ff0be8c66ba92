/*
 * Checks the printer called PDF: the list and the default, how mergeSettings turns wanted settings
 * into ones it can do, and the measures of its device context. The last two cases fill a DEVMODE,
 * in which the bits of fields say which members count.
 */
#include "platform/print/printer.h"

#include <doctest/doctest.h>

using namespace vr;

TEST_CASE("the printer PDF is there, and the default") {
  auto all = printers();
  REQUIRE_FALSE(all.empty());
  CHECK(all[0].name == "PDF");
  CHECK(all[0].isDefault);
  CHECK(defaultPrinter()->name == "PDF");
  // A name that no printer has leaves PDF the default.
  setDefaultPrinter("Long gone");
  CHECK(defaultPrinter()->name == "PDF");
  CHECK(mergeSettings("PDF", {}).formName == "A4");  // LC_ALL says no other country
}

TEST_CASE("settings become what a printer can do") {
  constexpr uint32_t kLengths = DM_PAPERLENGTH | DM_PAPERWIDTH;
  struct Row {
    uint32_t fields;
    int16_t paper, length, width;
    const char* form;
    int16_t resultPaper;
    const char* resultForm;
  };
  // In the first row no paper bit is set, so the 5 beside it is ignored and the result is 9, A4.
  constexpr Row rows[] = {
      {0, 5, 0, 0, "", 9, "A4"},
      {DM_PAPERSIZE, 5, 0, 0, "", 5, "Legal"},
      {DM_PAPERSIZE | kLengths, 5, 1000, 1000, "", 5, "Legal"},  // the number counts
      {DM_PAPERSIZE, 200, 0, 0, "", 9, "A4"},                    // nobody's
      {DM_PAPERSIZE | kLengths, 256, 2000, 1000, "", 256, ""},
      {DM_PAPERSIZE | kLengths, 256, 0, 1000, "", 9, "A4"},
      {DM_FORMNAME, 0, 0, 0, "Executive", 7, "Executive"},
  };
  for (auto& row : rows) {
    DEVMODE wanted;
    // Copies and scale are asked for with their bits, yet come back as 1 and 100 with the bits
    // cleared.
    wanted.fields = row.fields | DM_ORIENTATION | DM_COPIES | DM_SCALE;
    wanted.paperSize = row.paper;
    wanted.paperLength = row.length;
    wanted.paperWidth = row.width;
    wanted.formName = row.form;
    wanted.orientation = 0;  // "as usual"
    wanted.copies = 7;
    wanted.scale = 50;
    DEVMODE mode = mergeSettings("PDF", wanted);
    CAPTURE(row.fields);
    CHECK(mode.paperSize == row.resultPaper);
    CHECK(mode.formName == row.resultForm);
    CHECK(mode.orientation == DMORIENT_PORTRAIT);
    CHECK(mode.copies == 1);
    CHECK(mode.scale == 100);
    CHECK((mode.fields & (DM_COPIES | DM_SCALE)) == 0);
  }
}

TEST_CASE("a printer's page is measured in twips") {
  DEVMODE mode;
  mode.fields = DM_PAPERSIZE | DM_ORIENTATION;
  mode.paperSize = DMPAPER_A4;
  mode.orientation = DMORIENT_LANDSCAPE;
  CDC dc = printerInformation("PDF", mode);
  struct Row {
    int index, value;
  };
  // Landscape lays the long edge across: 297 mm / 25.4 * 1440 = 16838.6, rounded to 16839.
  // HORZSIZE and VERTSIZE are in millimetres.
  constexpr Row rows[] = {{TECHNOLOGY, 2},         {LOGPIXELSX, 1440},   {PHYSICALWIDTH, 16839},
                          {PHYSICALHEIGHT, 11907}, {PHYSICALOFFSETX, 0}, {HORZRES, 16839},
                          {VERTRES, 11907},        {HORZSIZE, 297},      {VERTSIZE, 210}};
  for (auto& row : rows) {
    CAPTURE(row.index);
    CHECK(dc.GetDeviceCaps(row.index) == row.value);
  }
}
