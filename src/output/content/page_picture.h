// How an object becomes a picture in the stream of its page.
#pragma once
#include "output/content/page_content_stream.h"
#include "platform/base/block.h"

namespace vr {

class QMDrawContext;

// Draws what is within the object's border into a packed bitmap with few colours. Texts are measured as the
// reference does, which may be null. A bitmap that cannot be had answers error::memoryFull.
ErrorCode drawPictureOfPage(PFFormattedObject&, PFPageContentStream::Zoom, QMDrawContext* reference,
                            Block& dib);
// Records the object as an enhanced metafile, in which texts stay texts.
ErrorCode recordPictureOfPage(PFFormattedObject&, QMDrawContext* reference, Block& metafile);
// Keeps the resolution and the colours of the pictures that the object shows: as a packed bitmap, or as the
// file if it shows all of one JPEG. With `asVectors`, what it draws besides pictures makes it a metafile.
ErrorCode copyPictureOfPage(PFFormattedObject&, bool asVectors, QMDrawContext* reference, Block& picture);

}  // namespace vr
