// What the report model asks of the designer and its views.
#pragma once
#include "framework/document/document.h"

namespace vr {

// The first view of a main report has a say in what becomes of saved data.
class ReportView : public QMView {
 public:
  virtual bool AcceptsLoadedData() = 0;
  virtual bool AcceptsSavedData(bool olderFormat) = 0;
  virtual bool AcceptsReadingForSave(bool begins) = 0;  // It is asked before the reading, and again after it.

 protected:
  ~ReportView() = default;
};

}  // namespace vr
