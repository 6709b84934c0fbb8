#pragma once

// An object that is still at work when it is done with is deleted with the next idle pass, in the order in
// which they are queued.
class DeleteEntry {
 public:
  DeleteEntry();  // queues it; the queue owns it
  virtual ~DeleteEntry() = default;
  virtual void Delete() = 0;
};

template <class T>
class DeletePtr : public DeleteEntry {
 public:
  explicit DeletePtr(T* object) : object(object) {}
  void Delete() override { delete object; }

 private:
  T* const object;
};

template <class T>
void DeleteLater(T* object) {
  new DeletePtr<T>(object);
}
void FWFlushDeferredDeletions();  // at once
