// Where a pair of areas, an area or a section stands in the report.
//
//   157 { 156 { 155 { kind, group number } header } index }
#pragma once
#include "platform/base/error.h"

namespace vr {

class QMArchive;
class QMTSLVStream;

enum class AreaKind : int32_t { None, Page, Report, Group, Detail };

struct RDAreaPairIdentifier {
  AreaKind kind = AreaKind::None;
  uint16_t groupNumber = 0;  // from 0; 0 for the other kinds
  bool operator==(const RDAreaPairIdentifier&) const = default;

  ErrorCode SaveTSLV(QMTSLVStream&) const;
  ErrorCode LoadTSLV(QMTSLVStream&);
  ErrorCode Serialize(QMArchive&);  // Writes or reads, as the archive does.
};

struct RDAreaIdentifier : RDAreaPairIdentifier {
  bool header = true;  // The details count as a header.
  bool operator==(const RDAreaIdentifier&) const = default;

  ErrorCode SaveTSLV(QMTSLVStream&) const;
  ErrorCode LoadTSLV(QMTSLVStream&);
  ErrorCode Serialize(QMArchive&);
};

struct RDSectionIdentifier : RDAreaIdentifier {
  uint16_t index = 0;  // within its area
  bool operator==(const RDSectionIdentifier&) const = default;

  ErrorCode SaveTSLV(QMTSLVStream&) const;
  ErrorCode LoadTSLV(QMTSLVStream&);
  ErrorCode Serialize(QMArchive&);
};

}  // namespace vr
