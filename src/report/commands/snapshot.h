// What a command keeps of a thing that it deletes or replaces: the bytes that the thing writes to an archive.
// Texts keep all their characters, and no field is used by a snapshot.
#pragma once
#include <functional>
#include <string>

#include "framework/base/error.h"

namespace vr {

class FieldReference;
class QMArchive;
class RDFieldDefinition;
class RDReportDefinition;

class Snapshot {
 public:
  using Transfer = std::function<ErrorCode(QMArchive&)>;

  // Keeps what `store` writes. After a failure, whose code it answers, it holds what it held before.
  ErrorCode write(const RDReportDefinition&, const Transfer& store);
  // Lets `load` read from the beginning, as often as it is called. Reading past the end is an error.
  ErrorCode read(const RDReportDefinition&, const Transfer& load) const;
  bool operator==(const Snapshot&) const = default;

 private:
  std::string bytes_;
};

// Keeps the description of a field of the report, and of a summary also the group that it belongs to.
ErrorCode SnapshotField(const RDReportDefinition&, const RDFieldDefinition&, Snapshot&);
// Finds that field, or makes it again, and sets the reference to it. After a failure the reference is as it
// was; a summary whose group is gone answers error::notSupported.
ErrorCode RestoreField(const RDReportDefinition&, const Snapshot&, FieldReference&);

}  // namespace vr
