// A report as one run of bytes, which is a whole report file.
#pragma once
#include "automation/served/body.h"

namespace vr {

class PrivateFolder;
struct IStream;

// The report lives in a file in the folder afterwards. A stream that ends in a failure answers E_FAIL.
Status LoadFromStream(RDReportDocument&, IStream&, const PrivateFolder&);
// The report's own file stays as it is. Any failure answers E_FAIL, and then the report counts as modified as
// before.
HRESULT SaveToStream(RDReportDocument&, IStream&, bool clearModified);

}  // namespace vr
