// A long report as a PDF: 1,000 pages of 300 texts.
#include <QPainter>
#include <QPdfWriter>
#include <chrono>
#include <cstdio>

#include "drawing_bench.h"
#include "framework/draw/font_manager.h"
#include "framework/print/printer.h"

namespace {

// main lets ours and peer write the same texts on the same grid in turn and compares their fastest
// rounds. The strings are built within the timed work on both sides. For the peer a unit is 1/1440
// inch, so the last row starts at 700 + 59 * 250 = 15,450, or 10.7 inches down.
constexpr int kPages = 1000, kRows = 60, kColumns = 5, kRounds = 3;
constexpr int kDpi = 1440, kLeft = 700, kTop = 700, kWidth = 2100, kHeight = 250, kFontHeight = 180;

// Page 2, row 5, column 3 gives "Order 125: 416.50 €", from 2 * 60 + 5 and 3 * 137 + 5.
std::string textOf(int page, int row, int column) {
  return "Order " + std::to_string(page * kRows + row) + ": " + std::to_string(column * 137 + row) + ".50 €";
}

// As a report is printed: each character stands where the printer's own context has measured it.
void ours(const std::string& path) {
  auto printer = vr::CreateDefaultPrinter();
  vr::FontManager fonts(printer.get());
  auto dc = printer->MakeDC();
  vr::QMDrawContext context(*dc);
  context.SetReferenceContext(&printer->GetDrawContext());
  dc->SetBkOpaque(false);
  vr::LogicalFont* font = fonts.GetFont({.face = "Arial", .size = kFontHeight});
  // A failed start skips the pages and a failed page ends the loop. Either way EndDoc isn't called
  // and the throw below reports it.
  bool printed = context.StartDoc("Orders", path);
  for (int page = 0; printed && page < kPages; ++page) {
    context.StartPage();
    for (int row = 0; row < kRows; ++row)
      for (int column = 0; column < kColumns; ++column) {
        context.SelectFont(font);
        context.PlacedTextOut({{kLeft + column * kWidth, kTop + row * kHeight}, textOf(page, row, column)});
      }
    printed = context.EndPage();
  }
  if (!printed || !context.EndDoc()) throw std::runtime_error("no PDF");
}

void peer(const std::string& path) {
  QPdfWriter writer(QString::fromStdString(path));
  writer.setResolution(kDpi);
  writer.setPageMargins({});
  QPainter painter(&writer);
  QFont font("Liberation Sans");
  font.setPixelSize(kFontHeight);
  painter.setFont(font);
  for (int page = 0; page < kPages; ++page) {
    // The writer begins with a page of its own, so only the later ones are asked for.
    if (page) writer.newPage();
    // drawText takes the baseline, so the font height is added to the row's top: 700 + 180 = 880
    // for row 0.
    for (int row = 0; row < kRows; ++row)
      for (int column = 0; column < kColumns; ++column)
        painter.drawText(kLeft + column * kWidth, kTop + row * kHeight + kFontHeight,
                         QString::fromStdString(textOf(page, row, column)));
  }
}

double seconds(void (*write)(const std::string&), const std::string& path) {
  auto start = std::chrono::steady_clock::now();
  write(path);
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

}  // namespace

int main(int argc, char** argv) {
  const DrawingBench bench(argc, argv);
  double a = 1e9, b = 1e9;  // the best of some rounds: others work on the machine too
  for (int i = 0; i < kRounds; ++i) {
    a = std::min(a, seconds(ours, bench / "ours.pdf"));
    b = std::min(b, seconds(peer, bench / "peer.pdf"));
  }
  printf("bench pdf_pages ratio %.2f (ours %.3f s, QPdfWriter %.3f s)\n", b / a, a, b);
}
