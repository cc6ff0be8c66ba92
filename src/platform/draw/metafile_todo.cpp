#include "platform/draw/dc.h"
namespace vr{ void CDC::PlayMetafile(const Metafile&, Rect){} }
