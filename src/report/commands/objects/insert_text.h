// The insert commands for texts.
#pragma once
#include "report/commands/objects/insert_object.h"
#include "report/text/rich_text_document.h"

namespace vr {

class InsertTextObjectCommand : public InsertObjectCommand {
 public:
  // Without a text, the object is there to be typed into.
  InsertTextObjectCommand(RDReportDocument&, const RDSection&, const Rect&, std::string text = {});
  // The heading of a field, which has a font of its own.
  InsertTextObjectCommand(RDReportDocument&, const RDSection&, const Rect&, std::string heading, VRAlignment);

 private:
  ErrorCode BuildObject(RDSection&, Rect&, std::unique_ptr<RDReportObject>&) override;
  std::string text_;
  std::optional<VRAlignment> headingAlignment_;
};

// Makes a text of an editor's document, which the object shares from then on. This cannot be undone, and
// nobody is asked.
class InsertTextObjectFromDataCommand : public InsertObjectCommand {
 public:
  InsertTextObjectFromDataCommand(RDReportDocument&, Ref<RDRichTextDocument>, const RDSection&, const Rect&);

  bool CanUndo() const override { return false; }
  bool BlocksUndo() const override { return false; }

 private:
  ErrorCode BuildObject(RDSection&, Rect&, std::unique_ptr<RDReportObject>&) override;
  Ref<RDRichTextDocument> text_;
};

}  // namespace vr
