// Printer settings and names from reports, and pictures for a PDF.
#include <cstdlib>

#include "platform/print/pdf_picture.h"
#include "platform/print/pdf_writer.h"
#include "platform/print/printer.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  std::string_view bytes(reinterpret_cast<const char*>(data), size);
  if (auto mode = vr::DEVMODE::fromBytes(bytes)) {
    // Settings that were read must survive being written and read again. A second reading that
    // fails gives an empty value, which is unequal too.
    if (vr::DEVMODE::fromBytes(mode->toBytes()) != mode) abort();
    vr::paperTwips(vr::mergeSettings("PDF", *mode));
  }
  if (auto names = vr::DEVNAMES::fromBytes(bytes))
    if (vr::DEVNAMES::fromBytes(names->toBytes()) != names) abort();
  vr::WholeFile nowhere;
  vr::PdfWriter writer(nowhere);
  // The bytes are passed on whether or not they are a JPEG, and a refusal is fine.
  vr::addJpeg(writer, bytes);
  return 0;
}
