// Draws a sample document of two pages into a PDF and prints its path:  drawing [FILE.pdf]
#include <unistd.h>

#include <cstdio>

#include "platform/draw/bitmap.h"
#include "platform/print/printer.h"
#include "platform/system/file.h"

using namespace vr;

namespace {

// Lengths are twips, as a page's units are. Lines end an inch before the right edge of A4 paper.
constexpr int32_t kInch = 1440, kPoint = 20, kLeft = kInch, kRight = 10467;

// A negative height measures the letters without the leading above them: 14 points give -280
// twips. The angle runs counterclockwise, so 450 is 45 degrees.
LOGFONT font(const char* face, int32_t points, int32_t weight = 400, int32_t tenthsOfDegree = 0) {
  LOGFONT f;
  f.faceName = face;
  f.height = -points * kPoint;
  f.weight = weight;
  f.escapement = f.orientation = tenthsOfDegree;
  return f;
}

void drawLine(CDC& dc, int32_t y, int32_t width, Color color) {
  dc.SelectPen({PenStyle::Solid, width, color});
  dc.MoveTo({kLeft, y});
  dc.LineTo({kRight, y});
}

void drawFonts(CDC& dc) {
  constexpr struct {
    const char *face, *text;
  } kSamples[] = {
      {"Arial", "Arial: Die Größe kostet 12,50 €"},
      {"Times New Roman", "Times New Roman: Αυτό είναι ένα δείγμα"},
      {"Courier New", "Courier New: 1234567890"},
  };
  dc.SelectFont(font("Arial", 24, 700));
  dc.TextOut({kLeft, kInch}, "Vantrel Reports");
  drawLine(dc, kInch + 700, 30, rgb(0, 70, 140));
  // The samples stand at 2440, 2920 and 3400 twips.
  int32_t y = kInch + 1000;
  for (auto& sample : kSamples) {
    dc.SelectFont(font(sample.face, 14));
    dc.TextOut({kLeft, y}, sample.text);
    y += 480;
  }
  dc.SetTextColor(rgb(170, 170, 170));
  dc.SelectFont(font("Arial", 60, 700, 450));
  dc.TextOut({3 * kInch, 5 * kInch}, "Sample");
  // The context keeps its colour, and drawTable() goes on with the same page without setting one.
  dc.SetTextColor({});
}

void drawTable(CDC& dc) {
  constexpr struct {
    const char* country;
    int32_t sales;
  } kRows[] = {{"Germany", 4210}, {"Greece", 1875}, {"Ireland", 960}, {"Sweden", 3320}};
  int32_t y = 6 * kInch;
  dc.SelectFont(font("Arial", 11));
  for (auto& row : kRows) {
    drawLine(dc, y, 10, rgb(150, 150, 150));
    dc.SetTextAlign(TA_LEFT);
    dc.TextOut({kLeft, y + 60}, row.country);
    // With this alignment the point is the right end of the text, so the digits line up at four
    // inches.
    dc.SetTextAlign(TA_RIGHT);
    dc.TextOut({4 * kInch, y + 60}, std::to_string(row.sales));
    // A bar has one twip for each unit sold: 4210 reaches from 5960 to 10170, just short of
    // kRight. A larger number would need a scale.
    dc.FillSolidRect({4 * kInch + 200, y + 80, 4 * kInch + 200 + row.sales, y + 280}, rgb(0, 110, 180));
    y += 360;
  }
  // Later text counts on its point being the left end again.
  dc.SetTextAlign(TA_LEFT);
  drawLine(dc, y, 10, rgb(150, 150, 150));
}

// Computes the picture pixel by pixel, with y growing downwards.
Bitmap landscape() {
  Bitmap picture(320, 200);
  for (int y = 0; y < picture.height(); ++y)
    for (int x = 0; x < picture.width(); ++x) {
      int dx = x - 240, dy = y - 60;
      // The sun is a disc around (240, 60) with radius 30, as 30 * 30 is 900. The hill is a
      // parabola with its top at x = 100; at x = 220 its edge has dropped by 14400 / 600 = 24
      // rows, to 154.
      bool sun = dx * dx + dy * dy<900, hill = y> 130 + (x - 100) * (x - 100) / 600;
      // The hill covers the sun. The sky gets lighter by one step per channel every four rows; the
      // last row adds 49, so blue ends at 200 + 49 = 249 and no channel overflows into the next.
      picture.row(y)[x] = hill ? 0xFF3C8C46 : sun ? 0xFFFFDC50 : 0xFF78AAC8 + uint32_t(y / 4) * 0x010101;
    }
  return picture;
}

void drawPicture(CDC& dc) {
  dc.SelectFont(font("Times New Roman", 20));
  dc.TextOut({kLeft, kInch}, "A picture, and areas with patterns");
  Bitmap picture = landscape();
  // Four by two and a half inches keep the 320 to 200 shape of the bitmap.
  dc.DrawBitmap(picture, {kLeft, 2 * kInch, kLeft + 4 * kInch, 2 * kInch + 5 * kInch / 2},
                {0, 0, picture.width(), picture.height()});
  dc.SelectPen({PenStyle::Solid, 10, {}});
  for (uint8_t hatch = 0; hatch < 6; ++hatch) {
    // Six boxes fit the line: the last runs from 8940 to 10240 twips.
    int32_t x = kLeft + hatch * 1500;
    dc.SelectBrush({BrushStyle::Hatched, rgb(160, 40, 40), hatch});
    dc.Rectangle({x, 5 * kInch, x + 1300, 6 * kInch});
  }
}

}  // namespace

int main(int argc, char** argv) {
  std::string path;
  if (argc > 1) {
    path = argv[1];
  } else {
    TemporaryFile file = makeTemporaryFile({}, "vantrel-demo-", ".pdf");
    // Only the path is passed on to the print job, so the descriptor is not needed.
    close(file.descriptor);
    path = file.path;
  }
  DEVMODE a4;
  // The fields tell which members of the structure are set.
  a4.fields = DM_PAPERSIZE;
  a4.paperSize = DMPAPER_A4;
  PrintJob job("PDF", path, a4);
  // Each later step runs only if no error came before it, and the first error is the one reported.
  ErrorCode error = job.StartDoc("Vantrel Reports: sample");
  if (!error) {
    CDC& dc = job.StartPage();
    drawFonts(dc);
    drawTable(dc);
    error = job.EndPage();
  }
  if (!error) {
    drawPicture(job.StartPage());
    error = job.EndDoc();
  }
  if (error) {
    fprintf(stderr, "cannot write %s: error %u\n", path.c_str(), error.value);
    return 1;
  }
  // The path alone goes to standard output and errors go to standard error, so a script can read
  // the result.
  puts(path.c_str());
}
