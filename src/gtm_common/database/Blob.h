#pragma once

#include "gtm_common/database/StateManager.h"

namespace gtm {

// One array of bulk data, which several objects may hold. Whoever wants other data makes another blob.
struct Blob : Object {
    static constexpr int typeId = 1;

    template <class T>
    static Blob* create(StateManager& manager, Array<T> values) {
        Blob& blob = manager.create<Blob>();
        blob.data = Value(std::move(values));
        return &blob;
    }

    // Gives up one use.
    void release() {
        if (--useCount > 0)
            return;
        data = Value();
        destroy();
    }

    std::span<const int> ints() const { return data.array<int>(); }

    void exchange(Attributes& attributes) override {
        attributes("data", data);
        attributes("useCount", useCount);
    }

    Value data;
    int useCount = 1;
};

} // namespace gtm
