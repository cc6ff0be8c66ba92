// A library that lets its caller look around inside. It says nothing about threads.
extern "C" int Visit(int (*visitor)(void*), void* context) {
  return visitor(context);
}
