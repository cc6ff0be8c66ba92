// Claims to be thread-safe, but cannot be told when a thread ends.
extern "C" {
int IsThreadSafe() {
  return 1;
}
int InitPerThread() {
  return 1;
}
int Visit(int (*visitor)(void*), void* context) {
  return visitor(context);
}
}
