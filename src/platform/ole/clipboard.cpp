// The clipboard is the toolkit's when there is one. Without a display it lives in this process.

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QThread>
#include <mutex>

#include "platform/ole/toolkit_data.h"
#include "platform/ole/transfer.h"
#include "platform/window/application.h"
#include "platform/window/internal.h"

namespace vr {
namespace {

struct RenderedData : QMimeData {
  std::shared_ptr<DataObject> data;
  explicit RenderedData(std::shared_ptr<DataObject> d) : data(std::move(d)) {}
  QStringList formats() const override {
    QStringList all;
    for (const std::string& type : mimeTypes(*data)) all << QString::fromStdString(type);
    return all;
  }
  bool hasFormat(const QString& type) const override { return formats().contains(type); }
  QVariant retrieveData(const QString& type, QMetaType) const override {
    try {
      std::string bytes = dataAs(*data, type.toStdString());
      return bytes.empty() ? QVariant() : QByteArray(bytes.data(), qsizetype(bytes.size()));
    } catch (...) {  // nothing of ours may unwind through the toolkit; the other program gets no data
      return {};
    }
  }
};

struct Placed {
  std::mutex lock;
  std::shared_ptr<COleDataSource> kept;  // without the toolkit
  std::weak_ptr<COleDataSource> latest;  // the toolkit lets go of it when another program copies something
};
Placed& placed() {
  static auto* p = new Placed;
  return *p;
}

// Null: there is none, or this thread must not call it. Only who copies or pastes starts the toolkit, and
// only on the thread where it belongs.
QClipboard* toolkitClipboard(bool start = true) {
  if (start && !QCoreApplication::instance() && hasDisplay()) needApplication();
  auto* application = qobject_cast<QGuiApplication*>(QCoreApplication::instance());
  return application && QThread::currentThread() == application->thread() ? QGuiApplication::clipboard()
                                                                          : nullptr;
}

std::vector<std::string> typesOf(const QMimeData* mime) {
  std::vector<std::string> all;
  if (mime)
    for (const QString& type : mime->formats()) all.push_back(type.toStdString());
  return all;
}

}  // namespace

QMimeData* toolkitData(std::shared_ptr<DataObject> data) {
  return new RenderedData(std::move(data));
}
std::shared_ptr<DataObject> dataWithin(const QMimeData* mime) {
  auto* ours = dynamic_cast<const RenderedData*>(mime);
  return ours ? ours->data : nullptr;
}
std::shared_ptr<DataObject> dataFrom(const QMimeData* mime) {
  if (auto ours = dataWithin(mime)) return ours;
  return foreignData(
      [mime] { return typesOf(mime); },
      [mime](const std::string& type) { return mime->data(QString::fromStdString(type)).toStdString(); });
}

void COleDataSource::SetClipboard(std::shared_ptr<COleDataSource> self) {
  QClipboard* clipboard = toolkitClipboard();
  {
    std::lock_guard lock(placed().lock);
    placed().latest = self;
    placed().kept = clipboard ? nullptr : self;
  }
  if (clipboard) return clipboard->setMimeData(toolkitData(self));
  if (auto* application = qobject_cast<QGuiApplication*>(QCoreApplication::instance())) {
    self->render();  // Storages belong to this thread.
    QMetaObject::invokeMethod(
        application, [self] { QGuiApplication::clipboard()->setMimeData(toolkitData(self)); },
        Qt::QueuedConnection);
  }
}

void COleDataSource::FlushClipboard() {
  std::shared_ptr<COleDataSource> latest;
  {
    std::lock_guard lock(placed().lock);
    latest = placed().latest.lock();
  }
  if (latest) latest->render();
}

std::shared_ptr<DataObject> clipboard() {
  if (QClipboard* clipboard = toolkitClipboard()) {
    if (auto ours = dataWithin(clipboard->mimeData())) return ours;
    // The toolkit's data are gone as soon as another program copies something: each question asks anew.
    return foreignData([] { return typesOf(QGuiApplication::clipboard()->mimeData()); },
                       [](const std::string& type) {
                         const QMimeData* mime = QGuiApplication::clipboard()->mimeData();
                         return mime ? mime->data(QString::fromStdString(type)).toStdString() : std::string();
                       });
  }
  std::lock_guard lock(placed().lock);
  if (auto latest = placed().latest.lock()) return latest;
  return std::make_shared<COleDataSource>();
}

void clearClipboard() {
  if (QClipboard* clipboard = toolkitClipboard(/*start=*/false)) clipboard->clear();
  std::lock_guard lock(placed().lock);
  placed().kept = nullptr;
  placed().latest.reset();
}

}  // namespace vr
