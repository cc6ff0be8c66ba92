// Fields as commands and the clipboard describe them; see RDFieldManager::ReadEmbeddedField.
#pragma once
#include "platform/base/error.h"

namespace vr {

class QMArchive;
class RDAreaPair;
class RDFieldDefinition;
class RDFieldManager;

// The same for a summary over that pair of areas, which may have no sections.
ErrorCode ReadSummaryOfPair(RDFieldManager&, QMArchive&, RDAreaPair&, RDFieldDefinition*&);

}  // namespace vr
