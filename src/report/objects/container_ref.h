// Where an object sits. Inside another object its position is that object's plus an offset, so that it moves
// with its container.
//
//   record 190, 330, 331   compact point: the offset in a section, a grid, a grid's heading
#pragma once
#include "framework/base/error.h"
#include "framework/base/object.h"
#include "framework/base/pool.h"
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
  virtual Point GetPosition() const { return {}; }  // The position counts from the section's corner.
  virtual void SetPosition(Point offset) {}         // The offset counts from the container's corner.
  virtual Point GetOffset() const { return {}; }
  virtual void SetSection(RDSection*) {}
  ErrorCode SerializeEx(QMArchive&) override;
};

// The kinds that have an offset of their own.
class RDPlacedContainerRef : public RDContainerRef {
 public:
  RDSection* GetSection() const override { return section_; }
  Point GetPosition() const override { return offset_; }
  void SetPosition(Point offset) override { offset_ = offset; }
  void SetSection(RDSection* section) override { section_ = section; }
  Point GetOffset() const override { return offset_; }
  ErrorCode SaveTSLV(QMTSLVStream&) override;

 protected:
  explicit RDPlacedContainerRef(uint16_t tag, RDSection* section = nullptr, Point offset = {})
      : tag_(tag), section_(section), offset_(offset) {}
  ErrorCode readArchivedSection(QMArchive&);
  ErrorCode readArchivedOffset(QMArchive&);

 private:
  uint16_t tag_;  // 0 for kinds that have no record.
  RDSection* section_;
  Point offset_;
};

class RDSectionContainerRef : public RDPlacedContainerRef, public Pooled<RDSectionContainerRef> {
 public:
  static constexpr uint16_t kTag = 190;
  explicit RDSectionContainerRef(RDSection* section = nullptr) : RDPlacedContainerRef(kTag, section) {}
  bool IsSectionContainerRef() const override { return true; }
  ErrorCode SerializeEx(QMArchive&) override;
};

// The place of an object that an older report kept for the whole report.
class RDReportContainerRef : public RDPlacedContainerRef {
 public:
  RDReportContainerRef() : RDPlacedContainerRef(0) {}
  bool IsReportContainerRef() const override { return true; }
  void SetPosition(Point) override {}
  ErrorCode SerializeEx(QMArchive&) override;
};

class RDObjectContainerRef : public RDPlacedContainerRef {
 public:
  ~RDObjectContainerRef() override { SetContainer(nullptr); }
  RDReportObject* GetContainer() const { return container_; }  // null once it is gone
  void SetContainer(RDReportObject*);  // A container calls it for its objects after reading.
  Point GetPosition() const override;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

 protected:
  RDObjectContainerRef(uint16_t tag, RDReportObject* container, Point offset);
  ErrorCode readArchivedContainer(QMArchive&);

 private:
  RDReportObject* container_ = nullptr;
};
RDReportObject* ContainerOf(const RDReportObject&);  // null for one that lies in no other

// The place of an object in a cell of a grid.
class RDGridObjectContainerRef : public RDObjectContainerRef {
 public:
  static constexpr uint16_t kTag = 330;
  explicit RDGridObjectContainerRef(RDReportObject* grid = nullptr, Point offset = {})
      : RDObjectContainerRef(kTag, grid, offset) {}
  bool IsGridObjectContainerRef() const override { return true; }
  ErrorCode SerializeEx(QMArchive& archive) override { return readArchivedContainer(archive); }
};

// The place of a field or text in the heading of an OLAP grid.
class RDGridSectionHeadingContainerRef : public RDObjectContainerRef {
 public:
  static constexpr uint16_t kTag = 331;
  explicit RDGridSectionHeadingContainerRef(RDReportObject* heading = nullptr, Point offset = {});
  bool IsGridSectionHeadingContainerRef() const override { return true; }
};

// The place of an object within a text. Only archives of older reports have it.
class RDTextContainerRef : public RDObjectContainerRef {
 public:
  RDTextContainerRef() : RDObjectContainerRef(0, nullptr, {}) {}
  bool IsTextContainerRef() const override { return true; }
  RDSection* GetSection() const override;
  void SetPosition(Point) override {}
  ErrorCode SerializeEx(QMArchive& archive) override { return readArchivedContainer(archive); }
};

}  // namespace vr
