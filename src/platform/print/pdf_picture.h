// Pictures in a PDF. Each answers the number of its object, 0 when it cannot be a picture. The same one is
// written once.
#pragma once
#include <string_view>

#include "platform/base/types.h"

namespace vr {

class Bitmap;
class PdfWriter;

int addPicture(PdfWriter&, const Bitmap&, Rect part);
int addJpeg(PdfWriter&, std::string_view bytes);  // as it is
bool isJpegForPdf(std::string_view bytes);        // Whether addJpeg takes them.

}  // namespace vr
