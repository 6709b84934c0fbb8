#pragma once

#include "framework/foundation/objects/list.h"
#include "framework/foundation/text/strings.h"

// Makes objects by the names of their classes, as window layouts have them. Factories are static objects; the
// first one of a name is used.
template <class T>
class ObjectFactory {
 public:
  virtual T* Create() = 0;
  virtual const FWString& GetClassName() const = 0;

  static ObjectFactory* Find(std::string_view name) {
    ListTraversal<ObjectFactory> traversal(Registry());
    ObjectFactory* factory = traversal.First();
    while (factory && !(factory->GetClassName() == name)) factory = traversal.Next();
    return factory;
  }

 protected:
  ObjectFactory() { Registry().AddLast(&node, this); }
  ~ObjectFactory() { Registry().Remove(&node); }
  ObjectFactory(const ObjectFactory&) = delete;

 private:
  static FWList<ObjectFactory>& Registry() {
    static FWList<ObjectFactory> registry;
    return registry;
  }
  ListNode<ObjectFactory> node;
};

template <class T, class X>
class SubClassFactory final : public ObjectFactory<T> {
 public:
  explicit SubClassFactory(const char* className) : className(className) {}
  T* Create() override { return new X; }
  const FWString& GetClassName() const override { return className; }

 private:
  const FWStr<255> className;
};
