# What an installation decides when it builds the library. The values are taken as they are, backslashes and quotes too.
#
# Every switch has these defaults, so a password among them protects nothing. An installation sets its own:
# cmake -B build -DMOX_UPLOAD_PASSWORD=... -DMOX_SNMP_PASSWORD_1=...
set(MOX_UPLOAD_SERVER "upload.support.example.com" CACHE STRING "Default server of the support upload")
set(MOX_UPLOAD_USER "wyr_vq_default_user" CACHE STRING "Default user of the support upload")
set(MOX_UPLOAD_PASSWORD "vqx_ty_mornings_chalice" CACHE STRING "Default password of the support upload, up to 31 characters")
foreach(user RANGE 1 7)
  set(MOX_SNMP_PASSWORD_${user} "" CACHE STRING "Default password of predefined SNMPv3 user ${user}")
endforeach()
configure_file(${CMAKE_CURRENT_LIST_DIR}/settings.h.in ${GENERATED}/settings.h @ONLY)
