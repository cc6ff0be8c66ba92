// Updates the automatic links of a document, and tells how far it is.
#pragma once
#include "platform/ole/dialogs.h"

namespace vr {

// A link follows its source into another class. One that fails is marked as unavailable and reported, and the
// others go on.
class LinksUpdateDialog : public COleUpdateDialog {
 public:
  using COleUpdateDialog::COleUpdateDialog;

 protected:
  HRESULT UpdateLink(COleClientItem&) override;
};

}  // namespace vr
