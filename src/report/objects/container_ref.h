// Where an object sits. Inside another object its position is that object's plus an offset, so that it moves
// with its container.
//
//   record 190, 330, 331   compact point: the offset in a section, a grid, a grid's heading
#pragma once
#include "framework/error.h"
#include "framework/object.h"
#include "platform/base/types.h"

namespace vr {

class RDReportObject;
class RDSection;

class RDContainerRef : public QMObject {
 public:
  static ErrorCode Load(QMTSLVStream&, std::unique_ptr<RDContainerRef>&);

  virtual bool IsReportContainerRef() const { return false; }
  virtual bool IsSectionContainerRef() const { return false; }
  virtual bool IsGridObjectContainerRef() const { return false; }
  virtual bool IsTextContainerRef() const { return false; }
  virtual bool IsGridSectionHeadingContainerRef() const { return false; }
  virtual RDSection* GetSection() const { return nullptr; }
  virtual Point GetPosition() const { return {}; }  // in the section
  virtual void SetPosition(Point offset) {}         // in the container
  virtual void SetSection(RDSection*) {}
  ErrorCode SerializeEx(QMArchive&) override;
};

}  // namespace vr
