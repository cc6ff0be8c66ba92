// Lines and boxes. They begin in their own section and may end in a later one; pen and fill are those of
// their border format.
#pragma once
#include "framework/base/pool.h"
#include "report/objects/report_object.h"

namespace vr {

// Each point counts from the top left corner of the section before it.
struct DrawingSpan {
  RDSection* section = nullptr;
  Point start;
  RDSection* endSection = nullptr;
  Point end;
  bool extendToBottomOfSection = false;
};
struct DrawingPen {
  int32_t style = 1;       // single
  int32_t thickness = 20;  // twips
  Color colour{};
};

class RDDrawingObject : public RDReportObject {
 public:
  ~RDDrawingObject() override;

  RDSection* GetEndSection() const { return endSection_; }
  void SetEndSection(RDSection*);  // the section keeps a list of what ends in it
  int32_t GetLineThickness() const;
  virtual int32_t GetLineStyle() const = 0;
  virtual void SetLineStyle(int32_t) = 0;
  // Sets the size of a drawing that starts there: its height adds up over all sections down to its end.
  void RecomputeSpan(RDSection* start, Point);

  bool IsRecordDependent() const override { return false; }
  ErrorCode UpdateAfterChange() override;
  ErrorCode WriteBounds(QMTSLVStream&) override;
  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, const DataObject*, RDSection*) override;

  Point endPoint;  // in the end section
  bool extendToBottomOfSection = false;

 protected:
  RDDrawingObject();
  RDDrawingObject(const DrawingSpan&, const DrawingPen&);

  ErrorCode SaveFields(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
  virtual bool& ownOption() = 0;  // The flag that lines and boxes store beyond the common fields.
  virtual void normalise() = 0;   // Makes it end to the right of and below its start.
  void orderAcross();
  void orderDown();

 private:
  int16_t currentEndSectionIndex() const;
  void resolveEndSection();
  void keepWithinSections();

  RDSection* endSection_ = nullptr;
  int16_t endSectionIndex_ = -1;  // as it was read
};

class RDLineObject : public RDDrawingObject, public Pooled<RDLineObject, 8192> {
 public:
  RDLineObject();
  RDLineObject(const DrawingSpan&, const DrawingPen&);
  const ObjectKind& kind() const override { return kLineObjectKind; }

  bool IsHorizontal() const { return horizontal_; }
  int32_t GetLineStyle() const override;
  void SetLineStyle(int32_t) override;
  bool CanResizeHorizontally() const override { return horizontal_; }
  bool CanResizeVertically() const override { return !horizontal_; }

 private:
  bool& ownOption() override { return horizontal_; }
  void normalise() override;

  bool horizontal_ = false;
};

class RDBoxObject : public RDDrawingObject, public Pooled<RDBoxObject, 8192> {
 public:
  RDBoxObject();
  RDBoxObject(const DrawingSpan&, const DrawingPen&, Color fill, bool closeAtPageBreak = true);
  const ObjectKind& kind() const override { return kBoxObjectKind; }

  int32_t GetLineStyle() const override;
  void SetLineStyle(int32_t) override;

  bool closeAtPageBreak = true;

 private:
  bool& ownOption() override { return closeAtPageBreak; }
  void normalise() override;
};

// Lines, boxes and all others are drawn in three layers.
inline bool AreInOneLayer(const RDReportObject& one, const RDReportObject& other) {
  return one.IsLineObject() == other.IsLineObject() && one.IsBoxObject() == other.IsBoxObject();
}

}  // namespace vr
