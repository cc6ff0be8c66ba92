// The standard picture object, as clients give and receive it: IPicture and IPictureDisp.
#pragma once
#include "platform/com/com_ptr.h"
#include "platform/com/interfaces.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/metafile.h"

namespace vr {

enum : int16_t { PICTYPE_NONE, PICTYPE_BITMAP, PICTYPE_METAFILE, PICTYPE_ICON, PICTYPE_ENHMETAFILE };

ComPtr<IPicture> OleCreatePicture();  // an empty one
ComPtr<IPicture> OleCreatePicture(Bitmap);
ComPtr<IPicture> OleCreatePicture(Metafile);

}  // namespace vr
