// What the editor's document has in other units than paragraphs: exact line spacing in whole points, and
// character spacing in points (16.16).
#pragma once
#include "report/text/paragraph_array.h"

namespace vr {

struct EditorUnits {
  static int32_t lineSpacing(int32_t, VRLineSpacingType);
  static int32_t characterSpacing(int32_t twips);
  static int32_t characterSpacingInTwips(int32_t);
  static ParagraphFormat format(ParagraphFormat);

  // A value that one of the paragraphs from before the edit would give was left alone, and stays what it was
  // there. The paragraph with the same index is preferred.
  static ParagraphFormat formatInTwips(const ParagraphFormat& edited, const RDParagraphArray& before,
                                       int32_t index);
};

}  // namespace vr
