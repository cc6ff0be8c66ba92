/*
 * Two looks are alike if their colours are equal and their fonts are the same object, both null,
 * or two fonts with equal character formats.
 */
#include "values/object_look.h"

#include "framework/draw/char_format.h"

namespace vr {

bool RDFontColourInstance::IsEqual(const RDFontColourInstance& other) const {
  return colour == other.colour &&
         (font.get() == other.font.get() ||
          (font && other.font && font->GetCharFormat().IsEqual(other.font->GetCharFormat())));
}

}  // namespace vr
