// From the twips of paragraphs to the coarser units of the editor's document, and back.
#pragma once
#include "report/text/paragraph_array.h"

namespace vr {

class EditorUnits {
 public:
  explicit EditorUnits(const QMDrawContext& display) : display_(display) {}

  int32_t length(int32_t twips) const;
  static int32_t lineSpacing(int32_t, VRLineSpacingType);
  static int32_t characterSpacing(int32_t twips);
  static int32_t characterSpacingInTwips(int32_t);
  ParagraphFormat format(ParagraphFormat) const;

  // A value that one of the paragraphs from before the edit would give was left alone, and keeps its twips.
  // The paragraph with the same index is preferred.
  ParagraphFormat formatInTwips(const ParagraphFormat& edited, const RDParagraphArray& before,
                                int32_t index) const;

 private:
  const QMDrawContext& display_;
};

}  // namespace vr
