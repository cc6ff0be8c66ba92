// What a catalog needs of its query beyond what it needs of any view.
#pragma once
#include <memory>

#include "database/dictionary/view.h"

namespace vr {

class DictQueryView : public DictViewOf<DictQueryDocument> {
 public:
  using DictViewOf::DictViewOf;
  // An empty one, to be loaded from records that begin with kTag.
  static ErrorCode Create(DictStoredCatalog&, std::unique_ptr<DictView>&);
  static constexpr uint16_t kTag = 0x502D;

  virtual bool IsBasedOnDictionary() const = 0;

  // ---- What the catalog writes behind its views. These write nothing, or read nothing, when there is
  // nothing.

  // The descriptions of its result's columns. After a failure to read them it has none.
  virtual ErrorCode SaveColumnDescriptions(QMTLVFile&) = 0;
  virtual ErrorCode LoadColumnDescriptions(QMTLVFile&) = 0;
  // The parameters of the catalog's field manager.
  virtual ErrorCode SaveParameterFields(QMTLVFile&) = 0;
  virtual ErrorCode LoadParameterFields(QMTLVFile&) = 0;

  // Nothing here sets it: a catalog with another mark is for another program, and loading it fails.
  uint16_t storedMark = 0;
  // With 0, a query that knows no columns may open with the fields that a report remembers.
  uint16_t requiresColumnDescriptions = 1;
  // With 0, the SQL leaves out tables that its result does not need.
  uint16_t keepsUnlinkedTables = 0;
};

}  // namespace vr
