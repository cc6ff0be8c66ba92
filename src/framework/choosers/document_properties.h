// The sheet "Document Properties": what a document tells about itself, and its statistics.
#pragma once

namespace vr {

class CWnd;
class QMDoc;

enum class PropertiesAccess { ReadOnly, Editable };

// With OK the document's summary takes the texts, and the document learns whether to save a preview picture;
// the caller marks it as modified. False: the user cancelled, or the document has no summary.
bool editDocumentProperties(CWnd* parent, QMDoc&, PropertiesAccess = PropertiesAccess::Editable);

}  // namespace vr
