# Functions for the firmware commands. Firmware is a folder of a remote host; its file "release" names the version.
# The steps of an upgrade are written to /run/tarix/upgrade, where the status functions read them. An upgrade takes no
# time, but a test can hold it before a step: it waits as long as /run/tarix/upgrade.hold contains the number of that
# step (0 for the check).
firmware=$MOX_ROOT/etc/tarix/firmware
upgrade=$MOX_ROOT/run/tarix/upgrade
steps=0

hold()
{
    while [ "$(cat "$upgrade.hold" 2>/dev/null)" = "$steps" ]; do sleep 0.02; done
}

# One upgrade at a time.
begin()
{
    mkdir "$upgrade.lock" 2>/dev/null || exit 1
    trap 'rmdir "$upgrade.lock" 2>/dev/null' EXIT
}

# step CODE TEXT
step()
{
    steps=$((steps + 1))
    hold
    echo "step $1 $(date +%s) $$ $2" >>"$upgrade"
}

# finish OUTCOME
finish()
{
    trap - EXIT
    rmdir "$upgrade.lock"
    echo "outcome $1" >>"$upgrade"
}

# check HOST,USER,PATH,PASSWORD: sets $version to that of the firmware, and ends the command if there is none.
check()
{
    . "$MOX_ROOT/tarix/share/remote_host.sh"
    : >"$MOX_ROOT/tmp/rest_preinst_progress"
    echo 'outcome -2' >"$upgrade"
    hold
    folder=${1#*,*,}
    logIn "${1%%,*}" "${folder#*,}" && version=$(cat "$(onRemote "${folder%%,*}")/release") || version=
    if [ "$version" ]; then
        echo 'outcome 0' >>"$upgrade"
    else
        printf 'error %s\n' 'The server is inaccessible or the firmware path is invalid.' \
            'Check the host, the login and the path.' >>"$upgrade"
        finish -1
    fi
    rm -f "$MOX_ROOT/tmp/rest_preinst_progress"
    [ "$version" ] || exit 1
}

download()
{
    step 0x0101 'Firmware is being downloaded to the switch.'
    step 0x0102 'Firmware has been downloaded to the secondary partition of the switch.'
    echo "$version" >"$firmware/staged"
}

# Activates the staged firmware.
activate()
{
    step 0x0103 'The firmware commit operation has started.'
    mv "$firmware/staged" "$firmware/running"
    echo "$$ $(cat "$firmware/running") $(LC_ALL=C date '+%a %b %d %H:%M:%S %Y')" >>"$MOX_ROOT/var/log/firmware_history"
    step 0x0104 'The commit operation has completed successfully.'
}

complete()
{
    step 0x8a05 'Firmwaredownload command has completed successfully.'
    finish 1
}
