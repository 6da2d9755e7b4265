#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>

namespace duzevuzuve {

class EffectHost;

// Makes the effects of one family by type name, as Ts. Each room registers its own classes before
// the first timeline exists; afterwards the table is only read.
template <class T, class Family = T>
class EffectFactory {
public:
    using Maker = std::function<std::shared_ptr<T>(std::weak_ptr<EffectHost>)>;

    static void add(const std::string& type, Maker maker) { makers()[type] = std::move(maker); }

    template <class Concrete>
    static void add(const std::string& type) {
        add(type, [](std::weak_ptr<EffectHost> host) {
            return std::make_shared<Concrete>(std::move(host));
        });
    }

    // A type for each row of a table that lives on; Concrete is made with its row.
    template <class Concrete, class Rows>
    static void addAll(const Rows& rows) {
        for (const auto& row : rows) {
            add(row.type, [&row](std::weak_ptr<EffectHost> host) {
                return std::make_shared<Concrete>(std::move(host), row);
            });
        }
    }

    // Null for a name that nobody registered.
    static std::shared_ptr<T> create(std::weak_ptr<EffectHost> host, const std::string& type) {
        auto it = makers().find(type);
        return it != makers().end() ? it->second(std::move(host)) : nullptr;
    }

private:
    static std::map<std::string, Maker>& makers() {
        static std::map<std::string, Maker> table;
        return table;
    }
};

}  // namespace duzevuzuve
