// Areas, sections and report objects. Clients reach them as members of the report, so their names must differ
// from all of its other members too, and their dispatch ids are stored with them.
#pragma once
#include "framework/base/error.h"
#include "framework/objects/proxy.h"

namespace vr {

class RDNamedObjectWithProxy : public QMNamedObjectWithProxy {
 public:
  bool SetName(std::string_view) override;
  // Write and read the name and the dispatch id, inside a record of the derived class. Reading registers the
  // name.
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  virtual ErrorCode LoadTSLV(QMTSLVStream&);
};

}  // namespace vr
