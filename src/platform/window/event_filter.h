// For the .cpp files of this folder.
#pragma once
#include <functional>

class QEvent;
class QObject;

namespace vr {

// Shows every event of an object to the function first; if that answers true, the object does not get it.
// Ends with the object, or when the answered filter is deleted.
QObject* filterEvents(QObject* of, std::function<bool(QEvent*)>);

}  // namespace vr
