/*
 * Turns the COM notices of a report into plain Change values and hands each to one function.
 * Changes advises a Sink on the report. The report calls the sink with a code and perhaps a
 * notice, and the first known interface that the notice answers to decides which fields are
 * filled. Changes owns the function, while the sink has a weak reference that it locks anew for
 * each call.
 */
#include "designer/surface/changes.h"

#include "client/FieldObject.h"
#include "client/FieldObjectNotice.h"
#include "client/FindResultNotice.h"
#include "client/ObjectChangeEvent.h"
#include "client/ObjectFormatNotice.h"
#include "client/ObjectRectNotice.h"
#include "client/ObjectSectionNotice.h"
#include "client/RenameNotice.h"
#include "client/ReportObjectNotice.h"
#include "client/ReportObjectNotice2.h"
#include "client/SectionChangeNotice.h"
#include "client/SectionIndexNotice.h"
#include "client/TextObject.h"
#include "client/TextObjectNotice.h"
#include "model/IReportChangeSink.h"
#include "platform/com/connection.h"
#include "platform/com/object.h"
#include "platform/com/safe_array.h"

using namespace vr;
using client::ReportObject;

namespace {

std::vector<ReportObject> objectsIn(const VARIANT& array) {
  std::vector<ReportObject> objects;
  int32_t last = -1;
  // Anything but an array of IDispatch pointers gives an empty list, not an error.
  if (array.vt != (VT_ARRAY | VT_DISPATCH)) return objects;
  client::check(SafeArrayGetUBound(array.parray, 1, &last));
  // The lower bound is taken to be 0: an upper bound of 2 gives three objects, and -1, an empty
  // array, gives none.
  for (int32_t i = 0; i <= last; ++i) {
    ComPtr<IDispatch> object;
    client::check(SafeArrayGetElement(array.parray, &i, object.out()));
    objects.push_back(client::Object(object).as<ReportObject>());
  }
  return objects;
}

// ---- Each kind of notice fills in what it knows

void take(const auto& n, Change& c) {
  // Decided when compiled: a notice class without one of these getters leaves that field of the
  // change empty.
  if constexpr (requires { n.GetSection(); }) c.section = n.GetSection();
  if constexpr (requires { n.GetReportObject(); }) c.object = n.GetReportObject();
}
// For its own notice class an overload like this one wins over the generic template, because it is
// no template itself.
void take(const client::TextObjectNotice& n, Change& c) {
  c.object = n.GetTextObject().as<ReportObject>();
}
void take(const client::FieldObjectNotice& n, Change& c) {
  c.object = n.GetFieldObject().as<ReportObject>();
}
void take(const client::RenameNotice& n, Change& c) {
  c.object = ReportObject(n.GetChangedObject().as<IReportObject>());
}
void take(const client::FindResultNotice& n, Change& c) {
  c.found = objectsIn(n.GetFoundObjects());
}
void take(const client::ObjectSectionNotice& n, Change& c) {
  c.object = n.GetReportObject();
  c.section = n.GetSection();
  Rect& r = c.before.emplace();
  n.GetPreviousRectangle(r.left, r.top, r.right, r.bottom);
}

// Takes the change from the first of the interfaces that the notice has.
template <class... Notices>
void takeAny(IUnknown* notice, Change& change) {
  // The overloads of take must stand above this template. One declared further down would not be
  // found here, and the generic one would silently be used instead.
  const auto take1 = [&](auto answer) {
    if (answer) take(answer, change);
    return bool(answer);
  };
  // The fold stops at the first interface that answers, so the order of the list counts for a
  // notice that has several.
  static_cast<void>((take1(Notices(ComPtr<IUnknown>(notice).as<typename Notices::Interface>())) || ...));
}

// A notice with none of these interfaces still sets hasNotice, but leaves object and section
// empty.
Change changeOf(int32_t code, IUnknown* notice) {
  Change change{.code = code, .hasNotice = notice != nullptr};
  if (notice)
    takeAny<client::SectionChangeNotice, client::SectionIndexNotice, client::ObjectSectionNotice,
            client::ObjectRectNotice, client::ObjectChangeEvent, client::ReportObjectNotice,
            client::ReportObjectNotice2, client::ObjectFormatNotice, client::TextObjectNotice,
            client::FieldObjectNotice, client::RenameNotice, client::FindResultNotice>(notice, change);
  return change;
}

// The report may hold the sink longer than Changes lives. Then it hears nothing more.
class Sink : public Parts<CCmdTarget, IReportChangeSink> {
 public:
  explicit Sink(std::weak_ptr<const std::function<void(const Change&)>> hear) : hear_(std::move(hear)) {}

  // A failure would keep the change from those who listen after this one.
  HRESULT ReportChanged(int32_t code, IUnknown* notice) override try {
    // The locked pointer keeps the function alive until the call returns, even if the function
    // destroys its Changes meanwhile.
    if (const auto hear = hear_.lock()) (*hear)(changeOf(code, notice));
    return S_OK;
  } catch (const std::exception&) {
    return S_OK;
  }

 private:
  const std::weak_ptr<const std::function<void(const Change&)>> hear_;
};

}  // namespace

Changes::Changes(const client::Report& report, std::function<void(const Change&)> hear)
    : report_(report), hear_(std::make_shared<const std::function<void(const Change&)>>(std::move(hear))) {
  const ComPtr<IReportChangeSink> sink(new Sink(hear_));
  client::check(advise(report.get(), IReportChangeSink::iid, sink.get(), &cookie_));
}

Changes::~Changes() {
  // The result is dropped because a destructor must not throw. A sink that stays connected finds
  // its weak reference expired.
  static_cast<void>(unadvise(report_.get(), IReportChangeSink::iid, cookie_));
}
