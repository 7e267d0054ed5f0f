#pragma once

/* What programs in C may read about the machine of a loaded case.
 *
 *     TurboSystemInfo* machine = TurboSystemInfo_new();
 *     if (TurboSystemInfo_getInfo(machine, "Case stage") == 0)
 *         puts(TurboSystemInfo_component_list(machine));
 *     TurboSystemInfo_DESTROY(machine);
 *
 * The _getInfo functions return 0, or 1 when there is no such case or initialised component; then the record stays as
 * it was. Texts belong to the engine and last until the next _getInfo for the same case or component. Lists are joined
 * by commas. */

#ifdef __cplusplus
extern "C" {
#endif

typedef struct TurboSystemInfo {
    const char* case_name;
    const char* machine_type;
    const char* flow_type;
    const char* rotation_axis_from; /* "x, y, z" */
    const char* rotation_axis_to;
    const char* component_list;
} TurboSystemInfo;

TurboSystemInfo* TurboSystemInfo_new(void);
int TurboSystemInfo_getInfo(TurboSystemInfo* info, const char* case_name);
void TurboSystemInfo_DESTROY(TurboSystemInfo* info);

const char* TurboSystemInfo_case_name(const TurboSystemInfo* info);
const char* TurboSystemInfo_machine_type(const TurboSystemInfo* info);
const char* TurboSystemInfo_flow_type(const TurboSystemInfo* info);
const char* TurboSystemInfo_rotation_axis_from(const TurboSystemInfo* info);
const char* TurboSystemInfo_rotation_axis_to(const TurboSystemInfo* info);
const char* TurboSystemInfo_component_list(const TurboSystemInfo* info);

typedef struct TurboComponentInfo {
    const char* case_name;
    const char* domain_name; /* its path */
    const char* component_name;
    float num_of_components_in_360;
    int num_of_passages;
    const char* hub_region;
    const char* shroud_region;
    const char* inlet_region;
    const char* outlet_region;
    const char* periodic1_region;
    const char* periodic2_region;
    const char* blade_region;
    int is_initialized;
    int is_domain;             /* 0 when it shares its domain with other components */
    const char* domain_motion; /* "Rotating" or "Stationary" */
} TurboComponentInfo;

TurboComponentInfo* TurboComponentInfo_new(void);
int TurboComponentInfo_getInfo(TurboComponentInfo* info, const char* case_name, const char* component_name);
void TurboComponentInfo_DESTROY(TurboComponentInfo* info);

const char* TurboComponentInfo_case_name(const TurboComponentInfo* info);
const char* TurboComponentInfo_domain_name(const TurboComponentInfo* info);
const char* TurboComponentInfo_component_name(const TurboComponentInfo* info);
float TurboComponentInfo_num_of_components_in_360(const TurboComponentInfo* info);
int TurboComponentInfo_num_of_passages(const TurboComponentInfo* info);
const char* TurboComponentInfo_hub_region(const TurboComponentInfo* info);
const char* TurboComponentInfo_shroud_region(const TurboComponentInfo* info);
const char* TurboComponentInfo_inlet_region(const TurboComponentInfo* info);
const char* TurboComponentInfo_outlet_region(const TurboComponentInfo* info);
const char* TurboComponentInfo_periodic1_region(const TurboComponentInfo* info);
const char* TurboComponentInfo_periodic2_region(const TurboComponentInfo* info);
const char* TurboComponentInfo_blade_region(const TurboComponentInfo* info);
int TurboComponentInfo_is_initialized(const TurboComponentInfo* info);
int TurboComponentInfo_is_domain(const TurboComponentInfo* info);
const char* TurboComponentInfo_domain_motion(const TurboComponentInfo* info);

#ifdef __cplusplus
}
#endif
