// Fields as commands and the clipboard describe them; see RDFieldManager::ReadEmbeddedField.
#pragma once
#include "platform/base/error.h"

namespace vr {

class QMArchive;
class RDAreaPair;
class RDFieldDefinition;
class RDFieldManager;

// While one lives, this thread reads descriptions of another report. A formula, parameter, running total or
// SQL expression whose name is taken is the field that has it only if both say the same. Else it gets a name
// of its own, such as "Net 2".
class ForeignFields {
 public:
  ForeignFields() { ++depth_; }
  ForeignFields(const ForeignFields&) = delete;
  ~ForeignFields() { --depth_; }
  static bool AreRead() { return depth_ > 0; }

 private:
  static inline thread_local int depth_ = 0;
};

// Of which group a percentage is taken.
enum class PercentageBase {
  Outside,  // the one that was kept, or the next outer one if that is no longer outside the percentage's own
  AsKept,   // Reordered groups may have left the base inside. Undo gives that back.
};

// Reads the description of a summary, and finds or makes one over that pair of areas, which may have no
// sections.
ErrorCode ReadSummaryOfPair(RDFieldManager&, QMArchive&, RDAreaPair&, PercentageBase, RDFieldDefinition*&);

}  // namespace vr
