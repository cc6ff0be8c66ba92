// Fields as commands and the clipboard describe them; see RDFieldManager::ReadEmbeddedField.
#pragma once
#include "platform/base/error.h"

namespace vr {

class QMArchive;
class RDAreaPair;
class RDFieldDefinition;
class RDFieldManager;

// Of which group a percentage is taken.
enum class PercentageBase {
  Outside,  // the one that was kept, or the next outer one if that is no longer outside the percentage's own
  AsKept,   // Reordered groups may have left the base inside. Undo gives that back.
};

// The same for a summary over that pair of areas, which may have no sections.
ErrorCode ReadSummaryOfPair(RDFieldManager&, QMArchive&, RDAreaPair&, PercentageBase, RDFieldDefinition*&);

}  // namespace vr
