// What the experts for form letters and forms put into an area: a text, or a picture.
//
//   RDTextObject* text = content.CreateTextObject(section);   ... which the user edits
//   if (auto e = CopyText(*content.text, object)) return e;   // into the report, when that is built
#pragma once
#include <memory>

#include "platform/base/block.h"
#include "platform/base/error.h"

namespace vr {

class RDReportObject;
class RDSection;
class RDTextObject;

struct ExpertSectionContent {
  ExpertSectionContent();
  ~ExpertSectionContent();

  // The expert's own text. No section knows it, so the report changes only when it is built. Null: none yet.
  std::unique_ptr<RDTextObject> text;
  // The text or picture of the report from which this was read; it shows the new one afterwards. Null: none.
  RDReportObject* object = nullptr;
  Block picture;  // a packed DIB

  // An empty text in the font for new texts, in place of the one before. The section lends it fonts and
  // fields. Null: that failed.
  RDTextObject* CreateTextObject(RDSection&);

  bool HasText() const;     // at least one character
  bool HasContent() const;  // a text or a picture
};

// Replaces the text of an object by that of another one, with its fields and its look. Both belong to the
// same report, in any of its sections. After a failure the old text stays.
ErrorCode CopyText(const RDTextObject& from, RDTextObject& to);
bool HaveSameText(const RDTextObject&, const RDTextObject&);  // with the same look

}  // namespace vr
