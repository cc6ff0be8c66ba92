// Turns our data (DataObject in ole.h) into the toolkit's, for its clipboard and its dragging, and back. For
// .cpp files that include the toolkit.
#pragma once
#include <memory>

class QMimeData;

namespace vr {

class DataObject;
QMimeData* toolkitData(std::shared_ptr<DataObject>);  // rendered when somebody asks; the toolkit deletes it
std::shared_ptr<DataObject> dataWithin(
    const QMimeData*);  // what toolkitData was given; null for others' data
// The answer is good as long as the toolkit's data are.
std::shared_ptr<DataObject> dataFrom(const QMimeData*);

}  // namespace vr
