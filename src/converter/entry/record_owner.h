// Jobs and models hold records that one source file keeps for itself:
//
//   namespace {
//   struct Pipelines { ... };
//   }
//   Pipelines& pipelines = job->model->record<Pipelines>();
//
// Made by the first call and freed with the job or the model. What several files read is a field of
// dtarnFile or dtarnModel.
#pragma once

#include <memory>
#include <utility>
#include <vector>

class dtarnRecordOwner {
 public:
  template <class T>
  T& record() {
    for (const auto& [type, record] : records_) {
      if (type == &typeOf<T>) return *static_cast<T*>(record.get());
    }
    const auto made = std::make_shared<T>();
    records_.emplace_back(&typeOf<T>, made);
    return *made;
  }

 private:
  template <class T>
  static inline char typeOf = 0;  // its address tells the type

  std::vector<std::pair<const void*, std::shared_ptr<void>>> records_;
};
