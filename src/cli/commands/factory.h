// For the keywords that subjects add to -xmfgoem.
#pragma once
#include "cli/commands.h"
#include "port/regions/factory_forms.h"

// A keyword that runs a form.
template <const FactoryForm& kForm>
constexpr FactoryKeyword form_keyword(const char* word, const char* traced_for_all,
                                      const char* traced_for_port) {
    return {word, traced_for_all, traced_for_port,
            [](const FactoryRequest& request) { return run_factory_form(kForm, request); },
            [](SDMDevice& port, const FactoryRequest& request) {
                return run_factory_form(kForm, port, request);
            }};
}
