#pragma once
#include "output/content/page_content_stream.h"
#include "platform/base/block.h"

namespace vr {

class QMDrawContext;

// Draws what is within the object's border into a packed bitmap with few colours. Texts are measured as the
// reference does, which may be null. A bitmap that cannot be had answers error::memoryFull.
ErrorCode drawPictureOfPage(PFFormattedObject&, PFPageContentStream::Zoom, QMDrawContext* reference,
                            Block& dib);
// Records the same as an enhanced metafile, in which texts stay texts.
ErrorCode recordPictureOfPage(PFFormattedObject&, QMDrawContext* reference, Block& metafile);

}  // namespace vr
