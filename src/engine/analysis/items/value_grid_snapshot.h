// The values from which a chart or map was drawn. Each kind of their definitions has a snapshot of its own.
//
//   82 83   what the kind stores
#pragma once
#include <memory>

#include "framework/base/object.h"

namespace vr {

class ChangedFormulas;
class RDReportObject;

class DSValueGridSnapshot : public QMObject {
 public:
  // GroupConditions is only read: it is a Group without its summaries, so a chart that has some counts as
  // changed.
  enum class Kind : uint16_t { GroupConditions = 2, Group, Detail, CrossTab, OlapGrid };  // as it is stored

  // The object is a chart or a map. `stringConditions` tells whether a text forms a group of its values. One
  // without a definition has no snapshot.
  static ErrorCode Create(RDReportObject&, std::unique_ptr<DSValueGridSnapshot>&, bool& stringConditions);
  static ErrorCode Load(QMTSLVStream&, RDReportObject&, Kind, std::unique_ptr<DSValueGridSnapshot>&);

  virtual Kind GetKind() const = 0;
  // Whether the object's definition gives other values now.
  virtual bool IsChanged(RDReportObject&, const ChangedFormulas&) = 0;
  // Whether its outermost groups are made of something else now: another field, cross-tab or dimension. What
  // was drawn for a group then belongs to none. Details are no such groups, so there any change counts.
  virtual bool IsLayoutChanged(RDReportObject&, const ChangedFormulas&) = 0;
};

}  // namespace vr
