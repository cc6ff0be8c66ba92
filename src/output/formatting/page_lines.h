// A line or a box as it stands on one page. They may run through several sections, so the page draws them and
// not a section. Lengths are twips, from the top left corner of the printable area.
#pragma once
#include <memory>

#include "framework/base/object.h"
#include "framework/base/pool.h"
#include "report/formats/border.h"

namespace vr {

class PFPageContentStream;
class RDBoxObject;
class RDDrawingObject;
class RDLineObject;

class PFFormattedDrawingObject : public QMObject {
 public:
  RDDrawingObject& GetReportObject() const { return object_; }
  const Rect& GetRect() const { return rect_; }  // from its start to its end
  void Draw(QMDrawContext&, Point offset) const;
  // An edge is not drawn if the object comes from the page before, or goes on at the next.
  virtual void SetTopEdgeDrawn(bool) {}
  virtual void SetBottomEdgeDrawn(bool) {}
  bool IsTopEdgeDrawn() const { return !edges_.openTop; }
  bool IsBottomEdgeDrawn() const { return !edges_.openBottom; }
  void RegisterResources(PFPageContentStream&) const;
  ErrorCode Save(PFPageContentStream&) const;  // Writes nothing if it is not shown.

 protected:
  PFFormattedDrawingObject(RDDrawingObject&, const Rect&);
  BorderDrawing edges_;

 private:
  RDDrawingObject& object_;
  Rect rect_;
  std::shared_ptr<const RDAdornmentTypeInstance> border_;  // Null if it is not shown.
};

class PFFormattedLineObject : public PFFormattedDrawingObject, public Pooled<PFFormattedLineObject> {
 public:
  PFFormattedLineObject(RDLineObject&, const Rect&);
};

class PFFormattedBoxObject : public PFFormattedDrawingObject, public Pooled<PFFormattedBoxObject> {
 public:
  PFFormattedBoxObject(RDBoxObject&, const Rect&);
  void SetTopEdgeDrawn(bool drawn) override { edges_.openTop = !drawn && !closesAtPageBreak_; }
  void SetBottomEdgeDrawn(bool drawn) override { edges_.openBottom = !drawn && !closesAtPageBreak_; }

 private:
  bool closesAtPageBreak_;
};

}  // namespace vr
