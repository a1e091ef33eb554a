# For the commands that users can run and that change something. A command that the system runs itself has no caller.
# requireRight CLASS: ends the command unless its caller may change objects of that management class.
requireRight()
{
    [ "$ROLE_ID" ] || return 0
    while read -r class context allowed; do
        [ "$class" = "$1" ] || continue
        [ "$context" = chassis ] && role=$CHASSIS_ROLEID || role=$ROLE_ID
        case " $allowed " in *" $role "*) return 0 ;; esac
    done <"$TARIX_MODEL/rights"
    echo 'Permission denied.'
    exit 1
}
