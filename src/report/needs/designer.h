// What the report model asks of the designer and its views.
#pragma once
#include "framework/document/document.h"

namespace vr {

// The first view of a main report has a say in what becomes of saved data. Where it answers false, the load
// or the save fails with error::savedDataRefused.
class ReportView : public QMView {
 public:
  virtual bool AcceptsLoadedData() = 0;
  virtual bool AcceptsSavedData(bool olderFormat) = 0;
  // A save may have to read the records first. It asks before that reading (`begins`), and again after it.
  virtual bool AcceptsReadingForSave(bool begins) = 0;

 protected:
  ~ReportView() = default;
};

}  // namespace vr
