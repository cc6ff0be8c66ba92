// The insert commands for objects that are no fields.
#pragma once
#include "framework/draw/font_key.h"
#include "report/commands/fields/pasted_fields.h"
#include "report/commands/objects/insert_object.h"
#include "report/objects/drawing_object.h"
#include "report/objects/ole_object.h"

namespace vr {

// Where a line or a box ends. Its section may be that in which it begins.
struct DrawingEndRequest {
  const RDSection& section;
  Point point;
};

// Pastes an object of a report, or one of another program. What other objects show stays as it is.
class InsertObjectsCommand : public InsertObjectCommand {
 public:
  // The end is for a line or a box.
  InsertObjectsCommand(RDReportDocument&, std::shared_ptr<const DataObject>, const RDSection&, const Rect&,
                       std::optional<DrawingEndRequest> = {});
  ErrorCode Do() override;
  ErrorCode Undo() override;
  ErrorCode Redo() override;

 private:
  ErrorCode BuildObject(RDSection&, Rect&, std::unique_ptr<RDReportObject>&) override;
  std::shared_ptr<const DataObject> data_;  // Null once it is pasted.
  PastedFields fields_;
  int32_t endSection_;  // its index
  Point end_;
};

class InsertObjectFromDataCommand : public InsertObjectCommand {
 public:
  InsertObjectFromDataCommand(RDReportDocument&, OwnedOleItem, const RDSection&, const Rect&);

 private:
  ErrorCode BuildObject(RDSection&, Rect&, std::unique_ptr<RDReportObject>&) override;
  OwnedOleItem item_;  // Null once it has its object.
};

// A line or a box begins at the rectangle's top left corner.
class InsertDrawingCommand : public InsertObjectCommand {
 protected:
  InsertDrawingCommand(RDReportDocument&, int32_t nameId, const RDSection&, const Rect&,
                       const DrawingEndRequest&);
  virtual std::unique_ptr<RDReportObject> build(const DrawingSpan&) = 0;

 private:
  ErrorCode BuildObject(RDSection&, Rect&, std::unique_ptr<RDReportObject>&) override;
  int32_t endSection_;  // its index
  Point end_;
};

class InsertLineCommand : public InsertDrawingCommand {
 public:
  InsertLineCommand(RDReportDocument&, const RDSection&, const Rect&, const DrawingEndRequest&);

 private:
  std::unique_ptr<RDReportObject> build(const DrawingSpan&) override;
};

class InsertBoxCommand : public InsertDrawingCommand {
 public:
  InsertBoxCommand(RDReportDocument&, const RDSection&, const Rect&, const DrawingEndRequest&);

 private:
  std::unique_ptr<RDReportObject> build(const DrawingSpan&) override;
};

// Places a subreport that the report has already. This cannot be undone, and nobody is asked.
class InsertSubreportCommand : public InsertObjectCommand {
 public:
  enum class Shown { InPlace, OnDemand };
  // The size of the caption's font is fixed.
  InsertSubreportCommand(RDReportDocument&, const RDSection&, const Rect&, const RDReportDocument& subreport,
                         FontKey caption, Shown);

  bool CanUndo() const override { return false; }
  bool BlocksUndo() const override { return false; }

 private:
  ErrorCode BuildObject(RDSection&, Rect&, std::unique_ptr<RDReportObject>&) override;
  uint32_t subreport_;  // its number
  FontKey caption_;
  bool onDemand_;
};

}  // namespace vr
