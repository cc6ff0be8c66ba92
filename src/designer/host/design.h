// What stands behind the interfaces by which a design host edits a report:
//
//   class AreaDesign : public Faces<AreaDesign, DesignOf<RDArea>, IDArea> {
//    public:
//     using Faces::Faces;
//     Status showHideArea(Ready);
//   };
//
// faces.cpp has a row for each. A body belongs to the object's own proxy, which counts for it. Members that
// edit take Ready first, and so are refused while something prints. Most end with submit:
//
//   Status SectionDesign::deleteSection(Ready) { return submit<DeleteSectionCommand>(object()); }
//
// A dialog serves messages, by which the object may be deleted or the report printed. So ask for object()
// again when it is over; submit looks at the report's state by itself.
#pragma once
#include "automation/served/served.h"
#include "model/IFieldDefinition.h"
#include "model/IReportObject.h"
#include "model/ISection.h"
#include "platform/draw/dc.h"
#include "platform/window/window.h"
#include "report/definition/change.h"
#include "report/document/report_document.h"

namespace vr {

// Most queries tell their hosts true as 1, and only a few as VARIANT_TRUE; those answer bool.
using One = VARIANT_BOOL;

// ---- Arguments

// A window's serial number, for the parent of a dialog: 0 is none. E_INVALIDARG ends the call if it is gone.
class HostWindow {
 public:
  explicit HostWindow(int32_t handle);
  operator CWnd*() const { return window_; }

 private:
  CWnd* window_;
};

// The serial number of a device context. E_INVALIDARG ends the call if there is none, or it is gone.
class HostDevice {
 public:
  explicit HostDevice(int32_t handle);
  operator CDC&() const { return *device_; }

 private:
  CDC* device_;
};

// An array of objects of this report. What is no such array ends the call with DISP_E_TYPEMISMATCH; an
// element that is none of the report's objects, or is gone, with E_INVALIDARG.
class ObjectList {
 public:
  ObjectList(ServedBody&, const VARIANT&);
  operator std::span<RDReportObject* const>() const { return objects_; }
  std::span<RDReportObject* const> objects() const { return objects_; }

 private:
  std::vector<RDReportObject*> objects_;
};

// ---- Bodies

class DesignBody : public DesignerFace, public ServedBody {
 public:
  explicit DesignBody(ServedBody& owner) : owner_(owner) {}
  void* find(const GUID& iid) override { return findPart(iid); }
  CCmdTarget& counted() override { return owner_.counted(); }
  HRESULT admits(Need) const override;
  RDReportDocument* document() const override { return owner_.document(); }

 protected:
  virtual void* findPart(const GUID&) { return nullptr; }

  RDReportDefinition& report() const;  // E_POINTER ends the call when it is gone.
  // Null when the object is gone.
  QMObjectWithProxy* engineObject() const { return static_cast<ServedProxy&>(owner_).GetEngineObject(); }
  void requireReady() const;  // ends the call as a member with Ready does
  // Lines and boxes may end in a later section, but not in an earlier one: that ends the call with
  // E_INVALIDARG.
  void requireEndBelow(const RDSection& start, const RDSection* end) const;

  // Runs the command, after a question if it cannot be undone. "No" is a success too, so look whether it has
  // happened if more is to follow. Without a command there is nothing to do, nor with one that would leave a
  // value as it is: a dialog that was confirmed as it opened is no step of the history.
  Status submit(std::unique_ptr<QMCommand>) const;
  template <class Command, class... A>
  Status submit(A&&... arguments) const {
    requireReady();
    auto command = std::make_unique<Command>(*document(), std::forward<A>(arguments)...);
    if constexpr (requires { command->ChangesValue(); })
      if (!command->ChangesValue()) return {};
    return submit(std::move(command));
  }

 private:
  ServedBody& owner_;
};

// An object of the designer's interface that belongs to the document or to an engine object.
template <class T>
class DesignOf : public DesignBody {
 public:
  using DesignBody::DesignBody;

 protected:
  T& object() const {  // E_POINTER ends the call when it is gone.
    T* object = dynamic_cast<T*>(engineObject());
    if (!object) throw COleException(E_POINTER);
    return *object;
  }
};
template <>
class DesignOf<RDReportDocument> : public DesignBody {
 public:
  using DesignBody::DesignBody;

 protected:
  RDReportDocument& object() const { return *document(); }
};

// ---- Ends of members

// A success if the user has cancelled, else the error.
Status unlessCancelled(ErrorCode);
// After a change of the database, which has no command: it ends undo and redo, marks the report as modified
// and tells its views.
Status endDatabaseChange(RDReportDocument&, ChangeCode = ChangeDatabaseOptions);

}  // namespace vr
