// The editor of texts, which also imports RTF and HTML.
#include "report/text/rich_text_document.h"

namespace vr {

ErrorCode createEditorDocument(Ref<RDRichTextDocument>&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
