// Printers and fonts of a report, as records and in an archive.
#include "framework/draw/font_manager.h"
#include "framework/files/memory_file.h"
#include "framework/objects/archive.h"
#include "framework/objects/record_stream.h"
#include "framework/print/printer.h"

using namespace vr;

// Runs the queries on a printer that either reader produced. One without a names handle passes;
// one with it must carry the port of the installed printer of that device name.
static void use(Printer& printer) {
  PageMargins margins;
  printer.GetPaperSize();
  printer.GetPrintableMargins(margins);
  if (auto names = printer.GetDevNamesHandle();
      names && names->port != FindInstalledPrinter(names->device)->port)
    abort();
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  registerPrinterClasses();
  registerFontClasses();
  const std::string bytes(reinterpret_cast<const char*>(data), size);
  std::unique_ptr<Printer> printer;

  // Both halves read the same bytes from the start, first as records and then as an archive.
  QMMemFile records(bytes);
  QMTSLVStream stream(&records, 0x700);
  if (!LoadPrinterFromStream(stream, printer)) {
    use(*printer);
    FontManager fonts(printer.get());
    // Loading answers zero on success, so the first error ends the loop. The fonts hold a plain
    // pointer to the printer and end with this block, before the archive half can replace it.
    for (LogicalFont* font; !LoadLogicalFont(stream, fonts, font);) font->GetAdvances().width("Größe");
  }

  QMMemFile objects(bytes);
  QMArchive archive(objects, QMArchive::load);
  std::unique_ptr<FontManager> fonts;
  if (ReadPrinterObject(archive, printer) || !printer) return 0;
  use(*printer);
  // The font manager stands behind the printer in the archive, so it can be read only after it.
  if (!archive.ReadObject(fonts) && fonts) fonts->GetFont({.face = "Arial", .size = 200});
  return 0;
}
